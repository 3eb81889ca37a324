import { expect, test, vi } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { currentLocationId } from '../core/location.ts';
import type { NewRow, Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { payBack, takeDebtPayment, takePayment } from '../testing/test-takings.ts';
import { ensureOutletDrawerAccount } from './cash-accounts.ts';
import { autoDrawerChain, cashAtChainEnd, drawerCash } from './drawer-chain.ts';
import { keepDrawerCheckpoints } from './drawer-checkpoints.ts';

/** Whatever another device can send that changes the cash of some day. */
const changes = {
  sales: ['shift_id', 'status', 'change_amount'],
  payments: ['sale_id', 'method', 'amount'],
  cash_movements: ['shift_id', 'type', 'amount'],
  refunds: ['shift_id', 'method', 'total', 'receivable_credit'],
  receivable_payments: ['at', 'amount', 'account_id', 'user_id'],
  shifts: ['number', 'user_id', 'location_id', 'opened_at', 'closed_at', 'opening_cash', 'note'],
  cash_accounts: ['type', 'location_id'],
  locations: ['is_default'],
} as const;
type ChangedTable = keyof typeof changes;
const tables = Object.keys(changes) as ChangedTable[];

test.each([1, 2, 3, 4])('with checkpoints every drawer has the same cash as without (%i)', async (seed) => {
  const store = openWorkshop();
  const { database, call } = store;
  const random = seededRandom(seed);
  const locationId = currentLocationId(database);
  const outlets = [locationId, addOutlet(store, 'Timur'), null];
  const people = [store.context.session.userId, addStaff(store, 'Budi', 'CASHIER')];
  for (let day = 1; day <= 7; day++) {
    vi.setSystemTime(`2026-01-0${day}T03:00:00Z`);
    takeDebtPayment(store, 5 * day);
    for (const status of ['COMPLETED', 'COMPLETED', 'VOIDED']) {
      const sale = takePayment(store, { CASH: 1000 * day, TRANSFER: 70 }, { change_amount: day, status });
      payBack(store, sale, day % 2 === 0 ? 'TRANSFER' : 'CASH', 10 * day, day);
    }
    await call.cash.recordDrawerCash('IN', 100 + day, 'Uang kecil');
    vi.setSystemTime(`2026-01-0${day}T05:00:00Z`);
    workAs(store, people[day % 2] as string);
    const hasShift = [3, 4, 6].includes(day);
    // On the fourth day the whole store works with shifts, so that the fifth begins with what they left.
    if (day === 4) await call.cash.changeCashMode('SHIFT');
    if (hasShift) await call.cash.openShift(500);
    takeDebtPayment(store, 7 * day);
    if (hasShift) await call.cash.closeOwnShift(500, '');
    if (day === 4) await call.cash.changeCashMode('NO_SHIFT');
  }
  // As accounts were before there were outlets.
  database.execute('UPDATE cash_accounts SET location_id = NULL; PRAGMA foreign_keys = OFF');

  const rowsOf = (table: ChangedTable) => database.selectAll<{ id: string }>(`SELECT * FROM ${table}`);
  const atFirst = new Map(tables.map((table) => [table, rowsOf(table)]));
  const pick = <Value>(values: readonly Value[]): Value => values[random(values.length)] as Value;
  let deleted: [table: ChangedTable, row: object][] = [];

  function changeSomething(): void {
    const table = pick(tables);
    const row = pick(rowsOf(table));
    const action = random(6);
    if (action === 0 && row) {
      database.execute(`DELETE FROM ${table} WHERE id = ?`, [row.id]);
      deleted.push([table, row]);
    } else if (action < 3 && deleted.length > 0) {
      const [home, lost] = deleted.splice(random(deleted.length), 1)[0] as (typeof deleted)[number];
      insertRow(database, home, lost as NewRow<typeof home>);
    } else if (row) {
      const column = pick<string>(changes[table]);
      const other = pick(atFirst.get(table) as { id: string }[])[column as 'id'];
      const number = `LACI-2026010${1 + random(9)}-${random(1e9)}`;
      const outlet = pick(table === 'shifts' ? outlets.slice(0, 2) : outlets);
      const value = { number, location_id: outlet }[column] ?? other;
      database.execute(`UPDATE ${table} SET ${column} = ? WHERE id = ?`, [value, row.id]);
    }
  }

  function expectSameCash(): void {
    const whole = autoDrawerChain(database, locationId, '');
    const short = autoDrawerChain(database, locationId);
    expect(cashAtChainEnd(short)).toBe(cashAtChainEnd(whole));
    const lastDay = [...whole.values()].at(-1)?.day;
    for (const [id, { day, closedAt }] of whole) {
      if (day === lastDay || closedAt === null) expect(short.has(id)).toBe(true);
    }
    const drawers = database.selectAll<Row<'shifts'>>(
      `SELECT * FROM shifts WHERE location_id = ? AND ${isAutoDailyDrawerSql}`,
      [locationId],
    );
    for (const drawer of drawers) expect(drawerCash(database, drawer)).toEqual(whole.get(drawer.id)?.cash);
  }

  keepDrawerCheckpoints(database);
  expect(autoDrawerChain(database, locationId).size).toBe(1);
  for (let start = 0; start < 25; start++) {
    const changeAndGoBack = () => {
      deleted = [];
      for (let step = 0; step < 8; step++) {
        changeSomething();
        expectSameCash();
        if (random(2) === 0) keepDrawerCheckpoints(database);
      }
      throw new Error('back to the start');
    };
    expect(() => runInTransaction(database, changeAndGoBack)).toThrow('back to the start');
  }
});

test('only what changes the cash of former days costs checkpoints, and the next reader sets them again', async () => {
  const store = openWorkshop();
  const { database } = store;
  for (let day = 10; day < 20; day++) {
    vi.setSystemTime(`2026-01-${day}T03:00:00Z`);
    takePayment(store, { CASH: 1000 });
    takeDebtPayment(store, 500);
  }
  const checkpoints = () => database.selectAll('SELECT at FROM drawer_checkpoints').length;
  keepDrawerCheckpoints(database);
  expect(checkpoints()).toBe(9);
  insertRow(database, 'cash_accounts', { id: 'bca', name: 'BCA', type: 'BANK', created_at: '', updated_at: '' });
  ensureOutletDrawerAccount(database, addOutlet(store, 'Timur'));
  expect(checkpoints()).toBe(9);
  database.execute('UPDATE payments SET amount = 6000 WHERE rowid = 1');
  expect(checkpoints()).toBe(0);
  expect(await store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 20_000 });
  expect(checkpoints()).toBe(9);
});
