/*
 * Pins down how `AppDatabase` hands back values, keeps statements prepared and records what has
 * changed. Each test opens a store of its own; the cache is seen from outside, by asking SQLite
 * what it holds prepared. The last two tests belong together: the tables that a change names
 * decide whether a remembered answer is worked out again.
 */
import { expect, test } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import { readMeta, writeMeta } from '../settings.ts';
import type { AppDatabase } from './database.ts';
import { runInTransaction } from './transaction.ts';

/** The texts of all statements that SQLite holds prepared. */
const preparedTexts = (database: AppDatabase) =>
  database.selectAll<{ sql: string }>('SELECT sql FROM sqlite_stmt').map(({ sql }) => sql);

test('values of every kind come back as they were given', () => {
  const { database } = openFreshDevice();
  const given = ['Oli "10W-40" – 🛵', '', 9_007_199_254_740_991, -1, null, new Uint8Array([0, 255]), true, false];
  const sql = `SELECT ${given.map((_, index) => `? AS v${index}`).join(', ')}`;
  const [row] = database.selectAll(sql, given);
  expect(Object.values(row as object)).toEqual([...given.slice(0, -2), 1, 0]);
  expect(database.selectOne('SELECT 1 WHERE 0')).toBeNull();
});

test.each([0.5, 9_007_199_254_740_992, -Infinity, Number.NaN])('%d is no amount that can be stored', (value) => {
  const { database } = openFreshDevice();
  const insert = (amount: number) => database.execute('INSERT INTO counters(key, value) VALUES(?, ?)', ['a', amount]);
  expect(() => insert(value)).toThrow('Ada angka yang terlalu besar atau bukan bilangan bulat');
  insert(1);
  expect(database.selectAll('SELECT value FROM counters')).toEqual([{ value: 1 }]);
});

test('the 300 statements used last stay prepared', () => {
  const { database } = openFreshDevice();
  const use = (number: number) => database.selectOne(`SELECT ${number} AS n WHERE ?`, [true]);
  for (let number = 1; number <= 300; number++) use(number);
  // This moves 1 behind 300, so 301 pushes out 2. The meta calls must take no place in the cache,
  // or one more of these would go and leave 299.
  use(1);
  use(301);
  readMeta(database, 'app');
  writeMeta(database, 'app', 'workshop');

  const texts = preparedTexts(database).filter((sql) => sql.endsWith('WHERE ?'));
  expect(texts).toHaveLength(300);
  expect(texts).toContain('SELECT 1 AS n WHERE ?');
  expect(texts).not.toContain('SELECT 2 AS n WHERE ?');
});

test('a statement that failed works again with other values', () => {
  const { database } = openFreshDevice();
  const insert = (key: string | null) => database.execute('INSERT INTO counters(key, value) VALUES(?, ?)', [key, 1]);
  insert('a');
  // All four inserts share one statement; `withStatement` resets it even after a failure, or no
  // new values could be bound.
  expect(() => insert('a')).toThrow('UNIQUE constraint failed: counters.key');
  expect(() => insert(null)).toThrow('NOT NULL constraint failed: counters.key');
  insert('b');
  expect(database.selectAll('SELECT key FROM counters ORDER BY rowid')).toEqual([{ key: 'a' }, { key: 'b' }]);
});

test('a change names the tables that it reached, also by a trigger or a foreign key and without rowids', () => {
  const { database } = openFreshDevice();
  database.execute(`
    CREATE TABLE orders (id INTEGER PRIMARY KEY);
    CREATE TABLE lines (order_id INTEGER REFERENCES orders ON DELETE CASCADE);
    CREATE TABLE sums (count INTEGER PRIMARY KEY) WITHOUT ROWID;
    INSERT INTO orders VALUES (1);
  `);
  const changedBy = (work: () => unknown) => {
    const changes = database.totalChangeCount();
    work();
    return database.tablesChangedSince(changes);
  };
  const remove = () => database.selectOne('DELETE FROM orders WHERE id = ? RETURNING id', [1]);
  // `lines` holds no row here, yet is named: once a statement has changed some row, every table
  // noted as written by it counts as changed. The second run finds no order, so nothing is named.
  expect(changedBy(remove)).toEqual(['orders', 'lines']);
  expect(changedBy(remove)).toEqual([]);
  // The statement was prepared before.
  database.execute(`
    CREATE TRIGGER counted AFTER DELETE ON orders BEGIN INSERT INTO sums VALUES (OLD.id); END;
    INSERT INTO orders VALUES (1);
  `);
  // The new trigger makes SQLite prepare the kept statement anew at its next run. `withStatement`
  // has put that statement's own record in `touched` by then, so `sums` is added to it.
  expect(changedBy(remove)).toEqual(['orders', 'lines', 'sums']);
  expect(changedBy(() => database.executeQuietly('DELETE FROM sums WHERE count = ?', [1]))).toEqual([]);
  expect(changedBy(() => database.noteChange())).toBeNull();
});

test('what takes long is worked out again when a table has changed on which it rests, or on another day', () => {
  const { database } = openFreshDevice();
  let times = 0;
  const count = (day = 'Monday') =>
    database.remember('counters', day, () => {
      times += 1;
      return database.selectOne('SELECT count(*) AS count FROM counters')?.count;
    });
  const add = (key: string) => database.execute('INSERT INTO counters (key, value) VALUES (?, 1)', [key]);
  expect([count(), count(), times]).toEqual([0, 0, 1]);
  writeMeta(database, 'other', 'table');
  // Another table was written, so the count is not taken again. `remember` still passes on what
  // the kept answer rests on, or an answer built on it would miss later changes.
  expect([database.watchSources(count), times]).toEqual([{ result: 0, restsOn: ['counters'] }, 1]);
  add('a');
  expect([count(), count('Tuesday'), times]).toEqual([1, 1, 3]);
  expect(() =>
    runInTransaction(database, () => {
      add('b');
      expect(count('Tuesday')).toBe(2);
      throw new Error('undone');
    }),
  ).toThrow('undone');
  // The rollback does not take back the mark of the change, so the count is taken again. Had the 2
  // from inside the transaction been kept, it would come back here.
  expect(count('Tuesday')).toBe(1);
});
