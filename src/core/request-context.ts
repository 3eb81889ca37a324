import type { AppDatabase } from './database/database.ts';
import { AppError } from './errors.ts';
import type { UserSession } from './session.ts';

/** For whom and on which data one operation works. Made anew for every call and never kept. */
export interface RequestContext {
  readonly database: AppDatabase;
  readonly session: UserSession;
}

export function requireRequestContext(holder: { database: AppDatabase; session: UserSession | null }): RequestContext {
  if (!holder.session) throw new AppError('UNAUTHENTICATED', 'Silakan login terlebih dahulu');
  return { database: holder.database, session: holder.session };
}
