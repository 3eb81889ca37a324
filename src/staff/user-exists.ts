import type { AppDatabase } from '../core/database/database.ts';
import { hasRow } from '../core/database/rows.ts';
import { notFoundError } from '../core/errors.ts';

/** For whoever is named with some work. People who have left the workshop still count: their work stays theirs. */
export function requireUserExists(database: AppDatabase, userId: string | null): void {
  if (userId !== null && !hasRow(database, 'users', userId)) throw notFoundError('Staf');
}
