import { fail } from '../../src/core/errors.ts';
import type { Database } from './database.ts';
import { openDatabase } from './open.ts';
import { readableJson } from './readable-json.ts';

/** Takes all shops to another Postgres: all of them or, where it ends early, none. What they leave stays as it is. */
export async function moveData(from: Database, to: Database): Promise<void> {
  if ((await to.query('SELECT 1 FROM stores LIMIT 1')).length > 0) throw new Error('There are shops in that database');
  await to.transaction((target) =>
    from.transaction(async (source) => {
      const tables = await source.query<{ name: string }>(
        "SELECT tablename AS name FROM pg_tables WHERE schemaname = 'public' AND tablename <> 'had_statements'",
      );
      for (const { name } of tables) {
        // A photo may have 8 MB, and takes twice as much on its way.
        const rowsAtOnce = name.endsWith('photos') ? 10 : 200;
        await source.query(`DECLARE rows_of_${name} CURSOR FOR SELECT row_to_json(t)::text AS row FROM ${name} t`);
        for (let count = 0; ; ) {
          const rows = await source.query<{ row: string }>(`FETCH ${rowsAtOnce} FROM rows_of_${name}`);
          count += rows.length;
          if (rows.length === 0) {
            console.log(`${name}: ${count}`);
            break;
          }
          await target.query(
            `INSERT INTO ${name} SELECT * FROM json_populate_recordset(null::${name}, $1::text::json)`,
            // Errors and reports of phones were stored unread.
            [`[${rows.map(({ row }) => readableJson(row)).join()}]`],
          );
        }
      }
    }),
  );
}

if (import.meta.filename === process.argv[1]) {
  const { DATABASE_URL, DATA_FOLDER = 'data' } = process.env;
  const to = await openDatabase(DATABASE_URL || fail(new Error('DATABASE_URL names no Postgres')), DATA_FOLDER);
  await moveData(await openDatabase(undefined, DATA_FOLDER), to);
  process.exit();
}
