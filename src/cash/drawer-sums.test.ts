import { afterEach, expect, test, vi } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import type { NewRow } from '../core/schema/contract.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { payBack, takePayment } from '../testing/test-takings.ts';
import { autoDrawerChain } from './drawer-chain.ts';
import { keepDrawerSums } from './drawer-sums.ts';

afterEach(() => vi.useRealTimers());

/** What decides into which sum a row goes, and with how much. */
const columns = {
  sales: ['shift_id', 'status', 'change_amount'],
  payments: ['sale_id', 'method', 'amount'],
  cash_movements: ['shift_id', 'type', 'amount'],
  refunds: ['shift_id', 'method', 'total', 'receivable_credit'],
} as const;
const tables = Object.keys(columns) as (keyof typeof columns)[];

test.each([1, 2, 3])('kept sums follow whatever is changed, added or deleted in old days (%i)', async (seed) => {
  const store = openWorkshop();
  const { database, call } = store;
  const random = seededRandom(seed);
  for (let day = 1; day <= 6; day++) {
    vi.setSystemTime(`2026-01-0${day}T03:00:00Z`);
    for (let sale = 1; sale <= 3; sale++) {
      const status = sale === 3 ? 'VOIDED' : 'COMPLETED';
      const id = takePayment(store, { CASH: 1000 * day + sale, TRANSFER: 70 }, { change_amount: sale, status });
      payBack(store, id, sale === 1 ? 'TRANSFER' : 'CASH', 10 * day, sale);
    }
    await call.recordDrawerCash('IN', 100 + day, 'Uang kecil');
    await call.recordDrawerCash('OUT', 200 + day, 'Beli lap');
  }
  database.execute('PRAGMA foreign_keys = OFF');
  const chainNow = () => [...autoDrawerChain(database, currentLocationId(database))];
  const deleted: [table: keyof typeof columns, row: object][] = [];

  for (let step = 0; step < 200; step++) {
    keepDrawerSums(database);
    const table = tables[random(4)] as keyof typeof columns;
    const rows = database.selectAll<{ id: string }>(`SELECT * FROM ${table}`);
    const [row, other] = [rows[random(rows.length)], rows[random(rows.length)]];
    const action = random(4);
    if (action === 0 && row && rows.length > 3) {
      database.execute(`DELETE FROM ${table} WHERE id = ?`, [row.id]);
      deleted.push([table, row]);
    } else if (action === 1 && deleted.length > 0) {
      const [home, lost] = deleted.splice(random(deleted.length), 1)[0] as (typeof deleted)[number];
      insertRow(database, home, lost as NewRow<typeof home>);
    } else if (row && other) {
      const column = columns[table][random(columns[table].length)];
      database.execute(`UPDATE ${table} SET ${column} = (SELECT ${column} FROM ${table} WHERE id = ?) WHERE id = ?`, [
        other.id,
        row.id,
      ]);
    }
    const withKeptSums = chainNow();
    database.execute('DELETE FROM drawer_sums');
    expect(withKeptSums).toEqual(chainNow());
  }
});
