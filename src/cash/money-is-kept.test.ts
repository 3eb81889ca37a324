import { afterEach, expect, test, vi } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import type { Row } from '../core/schema/contract.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { payBack, takeDebtPayment, takePayment } from '../testing/test-takings.ts';
import { currentCashShift } from './booking-shift.ts';
import { accountForPaymentMethod, listCashAccounts } from './cash-accounts.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { autoDrawerChain, cashAtChainEnd } from './drawer-chain.ts';
import { keepDrawerCheckpoints } from './drawer-checkpoints.ts';
import { expectedCashInDrawer } from './drawer-figures.ts';
import { summarizeShift } from './shift-summary.ts';

afterEach(() => vi.useRealTimers());

test.each([1, 2, 3, 4, 5])('weeks of a busy shop lose and double no money (%i)', async (seed) => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  const store = openWorkshop();
  const { database, call } = store;
  const owner = store.context.session.userId;
  const people = [owner, addStaff(store, 'Budi', 'CASHIER'), addStaff(store, 'Cici', 'CASHIER')];
  const random = seededRandom(seed);

  // The same shop in banknotes: the outlet's box, and the drawer of each cashier with a shift.
  let box = 0;
  const drawers = new Map<string, number>();
  // What came into the store's cash account and its bank account.
  const received = { cash: 0, bank: 0 };
  const sales: string[] = [];

  const openShift = async (userId: string) => {
    const opening = random(20) * 10_000;
    await call.cash.openShift(opening);
    drawers.set(userId, opening);
  };

  for (let step = 0; step < 300; step++) {
    vi.setSystemTime(Date.now() + 1 + random(5 * 60 * 60_000));
    if (step % 10 === 0) keepDrawerCheckpoints(database);
    const userId = people[random(people.length)] as string;
    workAs(store, userId);
    if (cashRecordingMode(database) === 'SHIFT' && !drawers.has(userId)) await openShift(userId);
    const own = drawers.get(userId);
    const move = (amount: number) => {
      received.cash += amount;
      if (own === undefined) box += amount;
      else drawers.set(userId, own + amount);
    };
    const amount = (1 + random(50)) * 1000;
    const miscount = random(3) * (random(2) * 2000 - 1000);

    const action = random(20);
    if (action < 8) {
      const transfer = random(3) * 5000;
      sales.push(takePayment(store, { CASH: amount + 500, TRANSFER: transfer }, { change_amount: 500 }));
      move(amount);
      received.bank += transfer;
    } else if (action < 10 && currentCashShift(store.context)) {
      takeDebtPayment(store, amount);
      move(amount);
    } else if (action === 10) {
      await call.cash.recordDrawerCash('IN', amount, 'Uang kecil');
      move(amount);
    } else if (action < 13) {
      const isThere = amount <= (own ?? box);
      const taken = call.cash.recordDrawerCash('OUT', amount, 'Beli lap');
      if (isThere) await taken;
      else await expect(taken).rejects.toThrow('melebihi saldo kas di laci');
      if (isThere) move(-amount);
    } else if (action === 13 && sales.length > 0) {
      payBack(store, sales[random(sales.length)] as string, 'CASH', amount, 400);
      move(400 - amount);
    } else if (action < 16 && own !== undefined) {
      const counted = Math.max(0, own + miscount);
      expect(await call.cash.closeOwnShift(counted, '')).toMatchObject({
        expected_cash: own,
        cash_diff: counted - own,
      });
      drawers.delete(userId);
      received.cash += counted - own;
    } else if (action < 17 && cashRecordingMode(database) === 'NO_SHIFT') {
      const counted = Math.max(0, box + miscount);
      expect((await call.cash.countDailyDrawer(counted, '')).diff).toBe(counted - box);
      received.cash += counted - box;
      box = counted;
    } else if (action === 17 && own === undefined) {
      await openShift(userId);
    } else if (action === 18) {
      workAs(store, owner);
      const target = cashRecordingMode(database) === 'SHIFT' ? 'NO_SHIFT' : 'SHIFT';
      const change = call.cash.changeCashMode(target);
      if (target === 'NO_SHIFT' && drawers.size > 0) await expect(change).rejects.toThrow('Masih ada shift terbuka');
      else await change;
    }
  }

  const { context } = store;
  const chain = autoDrawerChain(database, currentLocationId(database));
  const shifts = database.selectAll<Row<'shifts'>>('SELECT * FROM shifts');
  const balanceOf = (accountId: string) => listCashAccounts(context).find(({ id }) => id === accountId)?.balance;
  expect(cashAtChainEnd(chain)).toBe(box);
  expect(balanceOf(accountForPaymentMethod(database, 'CASH'))).toBe(received.cash);
  expect(balanceOf(accountForPaymentMethod(database, 'TRANSFER'))).toBe(received.bank);
  const figures = shifts.map((shift) => summarizeShift(database, shift));
  expect(figures.reduce((sum, { completedCount }) => sum + completedCount, 0)).toBe(sales.length);
  shifts.forEach((shift, index) => {
    const figure = figures[index] as (typeof figures)[number];
    expect(figure.openingCash).toBe(shift.opening_cash);
    expect(expectedCashInDrawer(figure)).toBe(shift.expected_cash ?? drawers.get(shift.user_id) ?? box);
  });
});
