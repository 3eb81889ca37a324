import { afterEach, expect, test, vi } from 'vitest';
import { readRows } from '../sync/store-log.ts';
import { database } from '../testing/test-database.ts';
import type { Database, Queries } from './database.ts';
import { createTables } from './tables.ts';

afterEach(() => void vi.useRealTimers());

/** Notes the statements that somebody runs, and how they went. */
function watched(queries: Queries, asked: string[]): Queries {
  return {
    query: (sql, values) => {
      asked.push(sql.trim().split(' ', 2).join(' '));
      return queries.query(sql, values);
    },
  };
}

test('a server that starts again alters nothing: who waits for a table lets no shop past', async () => {
  const asked: string[] = [];
  const transaction: Database['transaction'] = (work) => database.transaction((own) => work(watched(own, asked)));
  await createTables({ ...watched(database, asked), transaction });
  expect(asked).toEqual(['SET LOCAL', 'SELECT pg_advisory_xact_lock(20260101)', 'CREATE TABLE', 'SELECT hash']);
});

test('a server that finds a table in use gives way, and goes on there later', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  const altered: string[] = [];
  const query = async (sql: string): Promise<never[]> => {
    if (sql.startsWith('INSERT')) return [{}] as never[];
    if (!sql.startsWith('ALTER')) return [];
    altered.push(sql);
    if (altered.length === 1) throw Object.assign(new Error('lock timeout'), { code: '55P03' });
    return [];
  };
  const start = createTables({ query, transaction: (work) => work({ query }) });
  await vi.advanceTimersByTimeAsync(1000);
  expect(altered).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(10_000);
  await start;
  expect(altered[1]).toBe(altered[0]);
  expect(new Set(altered).size).toBe(altered.length - 1);
});

test('rows of a shop that came since Postgres last counted are found by their key', async () => {
  await database.query(
    `INSERT INTO changes (store_id, table_name, row_id, seq, op, updated_at, sent_by, sent_at)
     SELECT gen_random_uuid()::text, 'sales', row::text, row, 'UPSERT', '', '', '{}' FROM generate_series(1, 1000) row`,
  );
  await database.query('ANALYZE changes');
  const plan: unknown[] = [];
  const query: Queries['query'] = async (sql, values) => {
    plan.push(await database.query(`EXPLAIN ${sql}`, values));
    return [];
  };
  await readRows({ query }, 'new', [{ table: 'sales', id: '1' }]);
  expect(JSON.stringify(plan)).toContain('changes_pkey');
});
