import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import type { AppDatabase, SqlValue } from '../src/core/database/database.ts';
import { Statement } from '../src/core/database/statement.ts';
import { runInTransaction } from '../src/core/database/transaction.ts';

const rounds = 25;
/** In the first rounds the code is still being compiled. */
const warmUps = 5;

/** In milliseconds of processor time, which a busy computer changes far less than the clock's. */
export interface Timing {
  median: number;
  worst: number;
}

type Work = (round: number) => unknown;

export const timeReads = (read: Work): Timing => timingOf(everyRound((round) => stopwatch(() => read(round))));

/** Takes back what each round wrote, so that the next one finds the same store. */
export const timeWrites = (database: AppDatabase, write: Work): Timing =>
  timingOf(everyRound((round) => takeBack(database, () => stopwatch(() => write(round)))));

/**
 * Times some work, and what its statements cost by themselves: prepared beforehand, with their values at hand. The two
 * take turns, so that both find the same store.
 */
export function timeWritesAndTheirSql(
  sqlite: Sqlite3Static,
  database: AppDatabase,
  write: Work,
): { whole: Timing; statements: Timing } {
  const prepared = new Map<string, Statement>();
  const times = everyRound((round) => {
    const recorded = recordStatements(database, () => write(round));
    for (const [sql] of recorded) {
      if (!prepared.has(sql)) prepared.set(sql, new Statement(sqlite, database.connection, sql));
    }
    const replay = () => {
      for (const [sql, values] of recorded) {
        const statement = prepared.get(sql) as Statement;
        statement.bind(values);
        while (statement.step());
        statement.reset();
      }
    };
    return [
      takeBack(database, () => stopwatch(() => write(round))),
      takeBack(database, () => stopwatch(replay)),
    ] as const;
  });
  for (const statement of prepared.values()) statement.finalize();
  return { whole: timingOf(times.map(([whole]) => whole)), statements: timingOf(times.map(([, alone]) => alone)) };
}

const everyRound = <Result>(run: (round: number) => Result): Result[] =>
  Array.from({ length: warmUps + rounds }, (_, round) => run(round)).slice(warmUps);

export function timingOf(times: number[]): Timing {
  const sorted = times.toSorted((a, b) => a - b);
  return { median: sorted[sorted.length >> 1] as number, worst: sorted.at(-1) as number };
}

/** What this process has worked since it began. */
export function processorTime(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

function stopwatch(work: () => unknown): number {
  const start = processorTime();
  work();
  return processorTime() - start;
}

function takeBack<Result>(database: AppDatabase, work: () => Result): Result {
  const done: { result?: Result } = {};
  try {
    return runInTransaction(database, () => {
      done.result = work();
      throw done;
    });
  } catch (error) {
    if (error === done) return done.result as Result;
    throw error;
  }
}

type RecordedStatement = [sql: string, values: readonly SqlValue[]];

function recordStatements(database: AppDatabase, write: () => unknown): RecordedStatement[] {
  const recorded: RecordedStatement[] = [];
  const { selectAll, selectOne, execute } = database;
  const recording =
    <Result>(run: (sql: string, values?: readonly SqlValue[]) => Result) =>
    (sql: string, values: readonly SqlValue[] = []): Result => {
      recorded.push([sql, values]);
      return run.call(database, sql, values);
    };
  takeBack(database, () => {
    Object.assign(database, {
      selectAll: recording(selectAll),
      selectOne: recording(selectOne),
      execute: recording(execute),
    });
    try {
      write();
    } finally {
      Object.assign(database, { selectAll, selectOne, execute });
    }
  });
  return recorded;
}
