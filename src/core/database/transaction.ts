import type { AppDatabase } from './database.ts';

/** Makes a promise as the body's result a type error: nothing may wait while a transaction is open. */
type Synchronous<Result> = [Extract<Result, PromiseLike<unknown>>] extends [never]
  ? []
  : [body: 'must not wait for anything'];

/**
 * Runs the body in one transaction: all of its writes stay or none does. Inside another transaction it becomes a
 * savepoint, so that a caught failure undoes the inner writes alone.
 */
export function runInTransaction<Result>(
  database: AppDatabase,
  body: () => Result,
  ..._synchronous: Synchronous<Result>
): Result {
  if (database.transactionDepth > 0) return runLevel(database, body);
  try {
    return runLevel(database, body);
  } finally {
    for (const work of database.waitingWork.splice(0)) work();
  }
}

/** The same for rows that come in any order: nobody asks meanwhile whether those that they refer to are there. */
export function runWithoutForeignKeys(database: AppDatabase, body: () => void): void {
  // Inside a transaction this would do nothing.
  database.execute('PRAGMA foreign_keys = OFF');
  try {
    runInTransaction(database, body);
  } finally {
    database.execute('PRAGMA foreign_keys = ON');
  }
}

/** Does something that stays whatever becomes of the transaction that is open now: right after it, or else at once. */
export function afterTransaction(database: AppDatabase, work: () => void): void {
  if (database.transactionDepth > 0) database.waitingWork.push(work);
  else work();
}

function runLevel<Result>(database: AppDatabase, body: () => Result): Result {
  const depth = database.transactionDepth;
  const savepoint = `sp${depth}`;
  database.execute(depth === 0 ? 'BEGIN IMMEDIATE' : `SAVEPOINT ${savepoint}`);
  database.transactionDepth = depth + 1;
  let result: Result;
  try {
    result = body();
  } catch (error) {
    database.transactionDepth = depth;
    // After a full disk SQLite has rolled everything back by itself.
    if (database.isTransactionOpen()) {
      database.execute(depth === 0 ? 'ROLLBACK' : `ROLLBACK TO ${savepoint}; RELEASE ${savepoint}`);
    }
    throw error;
  }
  database.transactionDepth = depth;
  if (depth > 0) database.execute(`RELEASE ${savepoint}`);
  else commit(database);
  return result;
}

/** A COMMIT that fails can leave the transaction open, and every later write would land in it unsaved. */
function commit(database: AppDatabase): void {
  try {
    database.execute('COMMIT');
  } catch (error) {
    if (database.isTransactionOpen()) database.execute('ROLLBACK');
    throw error;
  }
}
