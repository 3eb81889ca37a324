import type { AppDatabase } from './database/database.ts';
import { AppError } from './errors.ts';
import type { AppServices } from './services.ts';
import type { UserSession } from './session.ts';

/** For whom and on which data one operation works. Made anew for every call and never kept. */
export interface RequestContext {
  readonly database: AppDatabase;
  readonly session: UserSession;
  /** For the few operations that need more than rows, such as the photos on this device. */
  readonly services: AppServices;
}

export function requireRequestContext(services: AppServices): RequestContext {
  const { database, session } = services;
  if (!session) throw new AppError('UNAUTHENTICATED', 'Silakan login terlebih dahulu');
  return {
    database,
    session,
    get services() {
      // Whoever asks for more than rows may answer with more than rows say.
      database.noteOtherSource();
      return services;
    },
  };
}
