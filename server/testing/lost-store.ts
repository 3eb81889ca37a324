import { database } from './test-database.ts';

/** Where the server keeps what devices share and who they are, each with the column that names the store. */
const tables = [
  ['stores', 'id'],
  ['devices', 'store_id'],
  ['tokens', 'store_id'],
  ['join_codes', 'store_id'],
  ['changes', 'store_id'],
  ['claims', 'store_id'],
  ['photos', 'store_id'],
  ['public_outlets', 'store_id'],
  ['contacts', 'store_id'],
] as const;

/** From now on the server knows nothing of the store. */
export async function loseStore(storeId: string): Promise<void> {
  for (const [name, column] of tables) await database.query(`DELETE FROM ${name} WHERE ${column} = $1`, [storeId]);
}

/** The store as the server knows it now; what is given later takes the server back to that. */
export async function backUpStore(storeId: string): Promise<() => Promise<void>> {
  const backup = new Map<string, string | undefined>();
  for (const [name, column] of tables) {
    const sql = `SELECT json_agg(t)::text AS rows FROM ${name} t WHERE ${column} = $1`;
    backup.set(name, (await database.query<{ rows: string }>(sql, [storeId]))[0]?.rows);
  }
  return async () => {
    await loseStore(storeId);
    for (const [name, rows] of backup) {
      const sql = `INSERT INTO ${name} SELECT * FROM json_populate_recordset(null::${name}, $1::text::json)`;
      await database.query(sql, [rows ?? '[]']);
    }
  };
}
