/*
 * Random steps that move money outside sales: expenses, commission payouts, drawer counts, cash in
 * and out, and shifts. The voiding steps pick rows that are not voided yet, so they depend on an
 * earlier step, or another device, having recorded one. Amounts are whole thousands from
 * `thousands`.
 */
import { oneOf } from '../seeded-random.ts';
import { payExpense } from '../test-expenses.ts';
import { some, thousands, type Work } from './work.ts';

/** Expenses, commissions and drawers. */
export const moneyWork: readonly Work[] = [
  function spendMoney(store, random) {
    return payExpense(store, { amount: thousands(random, 5), accountId: some(store, random, 'cash_accounts').id });
  },
  function voidExpense(store, random) {
    return store.call.finance.voidExpense(some(store, random, 'expenses', 'voided_at IS NULL').id, 'Salah catat');
  },
  function payCommission(store, random) {
    // Days run from 10 to 28, so the text has two digits and exists in February 2026. The period
    // below covers that one day in UTC, from its first to its last millisecond.
    const day = `2026-02-${10 + random(19)}`;
    return store.call.commissions.payCommission({
      staffUserId: some(store, random, 'users').id,
      periodFrom: `${day}T00:00:00.000Z`,
      periodTo: `${day}T23:59:59.999Z`,
      accountId: some(store, random, 'cash_accounts').id,
      amount: thousands(random, 5),
      note: '',
    });
  },
  function voidCommission(store, random) {
    const { id } = some(store, random, 'commission_payouts', 'voided_at IS NULL');
    return store.call.commissions.voidCommissionPayout(id, 'Salah bayar');
  },
  function countDrawer({ call }, random) {
    return call.cash.countDailyDrawer(thousands(random, 100), '');
  },
  function moveCash({ call }, random) {
    return call.cash.recordDrawerCash(oneOf(random, ['IN', 'OUT']), thousands(random, 5), 'Uang kecil');
  },
  function changeCashMode({ call }, random) {
    // One draw in three turns shifts on and the others turn them off, so the mode changes between
    // the steps that open and close shifts.
    return call.cash.changeCashMode(random(3) === 0 ? 'SHIFT' : 'NO_SHIFT');
  },
  function openShift({ call }, random) {
    return call.cash.openShift(thousands(random, 50));
  },
  function closeShift({ call }, random) {
    return call.cash.closeOwnShift(thousands(random, 100), '');
  },
  function closeForCashier(store, random) {
    // Picks among all open shifts, whoever opened them, whereas the step above closes the shift of
    // the person signed in. Without an open one it fails before the call.
    const { id } = some(store, random, 'shifts', "status = 'OPEN'");
    return store.call.cash.closeShiftByOwner(id, thousands(random, 100), '');
  },
];
