import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';

type NamedStaff = Pick<Row<'users'>, 'id' | 'name'>;

/** By their ids, also of those who have left: their work still names them. */
export const staffNames = (database: AppDatabase): Map<string, string> =>
  new Map(database.selectAll<NamedStaff>('SELECT id, name FROM users').map(({ id, name }) => [id, name]));

/** The same for one of them; null for nobody. */
export const staffName = (database: AppDatabase, userId: string | null): string | null =>
  database.selectOne<Pick<NamedStaff, 'name'>>('SELECT name FROM users WHERE id = ?', [userId])?.name ?? null;

/** Whom a list can be narrowed to. */
export const staffToChoose = (database: AppDatabase): NamedStaff[] =>
  database.selectAll('SELECT id, name FROM users WHERE deleted_at IS NULL ORDER BY name');
