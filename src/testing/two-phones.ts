import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { Row } from '../core/schema/contract.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import type { TestStore } from './test-store.ts';

/** Takes a step that another phone took as well: its movements have come from there, but not yet what it moved for. */
export function stepOnTwoPhones({ database }: TestStore, step: () => unknown): void {
  const onTheOther = new Error('on the other phone');
  let moved: Row<'stock_movements'>[] = [];
  try {
    runInTransaction(database, () => {
      const { last } = database.selectOne('SELECT max(rowid) AS last FROM stock_movements') as { last: number };
      step();
      moved = database.selectAll('SELECT * FROM stock_movements WHERE rowid > ?', [last]);
      throw onTheOther;
    });
  } catch (error) {
    if (error !== onTheOther) throw error;
  }
  setSyncFlag(database, 'applying', '1');
  for (const movement of moved) insertRow(database, 'stock_movements', movement);
  setSyncFlag(database, 'applying', '0');
  step();
}
