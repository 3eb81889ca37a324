/*
 * Checks what stays in the database, and which error comes out, when transactions succeed, fail or
 * are nested. Each counter key marks one write, so the list of keys shows which writes survived.
 * The tests end by proving that the connection can still take a new transaction.
 */
import { beforeEach, expect, test } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import { nextCounterValue } from '../numbers.ts';
import type { AppDatabase } from './database.ts';
import { afterTransaction, runInTransaction } from './transaction.ts';

let database: AppDatabase;
beforeEach(() => {
  ({ database } = openFreshDevice());
});

const count = (key: string) => nextCounterValue(database, key);
const counted = () =>
  database.selectAll<{ key: string }>('SELECT key FROM counters ORDER BY rowid').map(({ key }) => key);

/** Nothing half open may be left behind, or the next sale would be lost. */
function expectReadyForMore() {
  // The depth is counted in our own code, apart from SQLite's state, so the two could disagree. A
  // transaction left open at depth 0 would make the next BEGIN fail.
  expect([database.transactionDepth, database.isTransactionOpen()]).toEqual([0, false]);
  runInTransaction(database, () => count('next'));
  expect(counted()).toContain('next');
}

test('an inner failure that is caught undoes the inner writes alone', () => {
  const result = runInTransaction(database, () => {
    count('outer');
    runInTransaction(database, () => {
      count('middle');
      // Caught inside the middle level, so only savepoint sp2 is rolled back; sp1 is released and
      // the outer level commits.
      expect(() =>
        runInTransaction(database, () => {
          count('inner');
          throw new Error('no paper');
        }),
      ).toThrow('no paper');
    });
    return 'done';
  });
  expect(result).toBe('done');
  expect(counted()).toEqual(['outer', 'middle']);
  expectReadyForMore();
});

test('a failure undoes everything and is the one that the caller sees', () => {
  const failure = new Error('no paper');
  expect(() =>
    runInTransaction(database, () => {
      // Releasing a savepoint saves nothing for good: this finished write still goes with the
      // outer ROLLBACK.
      runInTransaction(database, () => count('inner'));
      throw failure;
    }),
  ).toThrow(failure);
  expect(counted()).toEqual([]);
  expectReadyForMore();
});

test('what must stay is written after the transaction, whichever way that ends', () => {
  expect(() =>
    runInTransaction(database, () => {
      // Queued at depth 2, the work waits for the outermost level, not for its own. It runs after
      // the ROLLBACK, so its write is no longer part of what is undone.
      runInTransaction(database, () => afterTransaction(database, () => count('kept')));
      count('undone');
      throw new Error('no paper');
    }),
  ).toThrow('no paper');
  expect(counted()).toEqual(['kept']);
  expectReadyForMore();
});

test('a COMMIT that fails leaves no transaction open', () => {
  expect(() =>
    runInTransaction(database, () => {
      // The missing outlet comes to light at COMMIT only, which then leaves the transaction open.
      database.execute('PRAGMA defer_foreign_keys = ON');
      database.execute(
        "INSERT INTO stock_levels (variant_id, location_id, updated_at) VALUES ('no variant', 'no outlet', '')",
      );
    }),
  ).toThrow('FOREIGN KEY constraint failed');
  expect(database.selectAll('SELECT * FROM stock_levels')).toEqual([]);
  expectReadyForMore();
});

test('when SQLite has rolled back by itself, its reason is the error', () => {
  expect(() =>
    runInTransaction(database, () => {
      count('a');
      // OR ROLLBACK ends the whole transaction, savepoints included. A ROLLBACK TO sp1 would now
      // fail and hide the UNIQUE error, so both levels first ask whether a transaction is still
      // open.
      runInTransaction(database, () => database.execute("INSERT OR ROLLBACK INTO counters(key) VALUES('a')"));
    }),
  ).toThrow('UNIQUE constraint failed');
  expect(counted()).toEqual([]);
  expectReadyForMore();
});
