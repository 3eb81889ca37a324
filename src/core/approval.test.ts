/*
 * Exercises requireSupervisorApproval in a workshop opened anew for each test, with a cashier
 * signed in. The approve helper asks for sales.void, which the cashier preset lacks, so its calls
 * get past the session check and depend on the username and PIN given.
 */
import { beforeEach, expect, test } from 'vitest';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { requireSupervisorApproval } from './approval.ts';
import { runInTransaction } from './database/transaction.ts';

let store: TestStore;
let cashier: string;
beforeEach(() => {
  store = openWorkshop();
  cashier = addStaff(store, 'Budi', 'CASHIER');
  workAs(store, cashier);
});

const approve = (username: string, pin = testPin) =>
  requireSupervisorApproval(store.context, 'sales.void', { username, pin });

test('who holds the right answers for the action, whatever approval comes along', () => {
  // Nobody has this username, yet the call succeeds: the cashier's own right to discounts returns
  // before the approval is read.
  const wrong = { username: 'nobody', pin: '0000' };
  expect(requireSupervisorApproval(store.context, 'sales.discount', wrong)).toBe(cashier);
});

test('otherwise a supervisor does, and an owner always can', () => {
  const supervisor = addStaff(store, 'Citra', 'SUPERVISOR');
  expect(approve(' Citra ')).toBe(supervisor);
  // With an empty permission list, only the check on system_role can still let the owner through.
  store.database.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'OWNER'");
  expect(approve('ani')).toBe(store.database.selectOne("SELECT id FROM users WHERE username = 'ani'")?.id);
});

test('guesses count together with those at the sign-in, though they undo the work they were meant for', async () => {
  // The error undoes the transaction around it, but the count of wrong PINs must outlast that, or
  // guessing would cost nothing.
  const guess = () => runInTransaction(store.database, () => approve('ani', '9999'));
  for (let tries = 0; tries < 3; tries++) expect(guess).toThrow('Username atau PIN supervisor salah');
  await expect(store.call.staff.signIn('ani', '9999')).rejects.toThrow('Username atau PIN salah');
  // The fifth wrong PIN (three here, one at the sign-in, this one) still gets the usual answer.
  // The lock shows from the next call on, where requireUnlocked refuses even the right PIN.
  expect(guess).toThrow('Username atau PIN supervisor salah');
  expect(() => approve('ani')).toThrow('Terlalu banyak percobaan. Coba lagi dalam 30 detik.');
  await expect(store.call.staff.signIn('ani', testPin)).rejects.toMatchObject({ code: 'LOGIN_LOCKED' });
  expect(store.database.selectAll("SELECT note FROM audit_logs WHERE action = 'PIN_LOCKED'")).toEqual([
    { note: 'ani: PIN salah 5×' },
  ]);
});

test('everybody else is refused', () => {
  addStaff(store, 'Citra', 'SUPERVISOR', { active: false });
  addStaff(store, 'Dewi', 'CASHIER');
  addStaff(store, 'Eka', 'SUPERVISOR');
  store.database.execute("UPDATE users SET deleted_at = updated_at WHERE username = 'eka'");
  const refusal = (code: string) => expect.objectContaining({ code });

  expect(() => requireSupervisorApproval(store.context, 'sales.void', null)).toThrow(refusal('APPROVAL_REQUIRED'));
  expect(() => approve('ani', '9999')).toThrow(refusal('APPROVAL_INVALID'));
  expect(() => approve('nobody')).toThrow(refusal('APPROVAL_INVALID'));
  expect(() => approve('citra')).toThrow(refusal('APPROVAL_INVALID'));
  expect(() => approve('eka')).toThrow(refusal('APPROVAL_INVALID'));
  // Dewi's PIN is right, so she gets as far as the role check; the failures above end before it
  // and share one code.
  expect(() => approve('dewi')).toThrow(refusal('FORBIDDEN'));
});
