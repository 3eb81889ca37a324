import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { LongWork } from '../core/long-work.ts';

/** How many customers one step takes: few enough that nobody at the till feels it. */
const pageSize = 250;

/** Does something for all customers there are, page by page; each step gets the first and the last rowid of its page. */
export function* workThroughCustomers(
  database: AppDatabase,
  work: (firstRow: number, lastRow: number) => void,
): LongWork<void> {
  const { total } = database.selectOne('SELECT coalesce(max(rowid), 0) AS total FROM customers') as { total: number };
  for (let done = 0; done < total; done += pageSize) {
    runInTransaction(database, () => work(done + 1, done + pageSize));
    yield { done, total };
  }
}
