import { type PreparedStatement } from '@sqlite.org/sqlite-wasm';
import type { AppDatabase, SqlValue } from '../src/core/database/database.ts';
import { runInTransaction } from '../src/core/database/transaction.ts';

const rounds = 25;
/** In the first rounds the code is still being compiled. */
const warmUps = 5;

export interface Timing {
  median: number;
  worst: number;
}

export function timeReads(read: (round: number) => unknown): Timing {
  return timingOf((round) => {
    const start = performance.now();
    read(round);
    return performance.now() - start;
  });
}

/** Takes back what each round wrote, so that the next one finds the same store. */
export function timeWrites(database: AppDatabase, write: (round: number) => unknown): Timing {
  return timingOf((round) => {
    let time = 0;
    takeBack(database, () => {
      const start = performance.now();
      write(round);
      time = performance.now() - start;
    });
    return time;
  });
}

function timingOf(run: (round: number) => number): Timing {
  const times = Array.from({ length: warmUps + rounds }, (_, round) => run(round)).slice(warmUps);
  times.sort((a, b) => a - b);
  return { median: times[rounds >> 1] as number, worst: times.at(-1) as number };
}

function takeBack(database: AppDatabase, work: () => void): void {
  const done = new Error('taken back');
  try {
    runInTransaction(database, () => {
      work();
      throw done;
    });
  } catch (error) {
    if (error !== done) throw error;
  }
}

/** What the statements of some work cost by themselves, prepared beforehand and with their values at hand. */
export function timeBareSql(database: AppDatabase, write: (round: number) => unknown): Timing {
  const prepared = new Map<string, PreparedStatement>();
  const recorded = Array.from({ length: warmUps + rounds }, (_, round) => {
    const statements = recordStatements(database, () => write(round));
    return statements.map(([sql, values]): [PreparedStatement, readonly SqlValue[]] => {
      const statement = prepared.get(sql) ?? database.connection.prepare(sql);
      prepared.set(sql, statement);
      return [statement, values];
    });
  });
  const timing = timeWrites(database, (round) => {
    for (const [statement, values] of recorded[round] ?? []) {
      if (values.length > 0) statement.bind(values as SqlValue[]);
      while (statement.step());
      statement.reset();
    }
  });
  for (const statement of prepared.values()) statement.finalize();
  return timing;
}

type Statement = [sql: string, values: readonly SqlValue[]];

function recordStatements(database: AppDatabase, work: () => void): Statement[] {
  const statements: Statement[] = [];
  const methods = ['selectAll', 'selectOne', 'execute'] as const;
  for (const method of methods) {
    database[method] = (sql: string, values: readonly SqlValue[] = []) => {
      statements.push([sql, values]);
      return Object.getPrototypeOf(database)[method].call(database, sql, values);
    };
  }
  takeBack(database, work);
  for (const method of methods) Reflect.deleteProperty(database, method);
  return statements.slice(1, -1);
}
