import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';

/** By their ids, also of those who have left: their work still names them. */
export const staffNames = (database: AppDatabase): Map<string, string> =>
  new Map(
    database
      .selectAll<Pick<Row<'users'>, 'id' | 'name'>>('SELECT id, name FROM users')
      .map(({ id, name }) => [id, name]),
  );
