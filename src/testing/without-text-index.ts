import type { AppDatabase } from '../core/database/database.ts';
import type { TextIndex } from '../core/database/text-index.ts';

/** What a search finds while its index is still being filled: then it looks through all rows. */
export async function withoutTextIndex<Result>(
  database: AppDatabase,
  { name }: TextIndex,
  search: () => Promise<Result>,
): Promise<Result> {
  database.execute('INSERT INTO mobile_meta (key, value) VALUES (?, ?)', [`${name}_filled_to`, '0']);
  const result = await search();
  database.execute('DELETE FROM mobile_meta WHERE key = ?', [`${name}_filled_to`]);
  return result;
}
