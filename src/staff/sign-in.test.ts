/*
 * Tests signing in and out against a fresh store per test, with a clock that moves only when a
 * test says so. They follow a PIN answer through its consequences: the session and its traces, the
 * lock on a name, the offer of help, and the outlet the device works at. Each test starts signed
 * out, so a session found later comes from the test's own calls.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { addOutlet, addStaff } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';

let store: TestStore;

beforeEach(async () => {
  // Only Date is faked. Real timers keep running, so the PIN check in the background can finish
  // while lock times are still exact to the millisecond.
  vi.useFakeTimers({ now: new Date('2026-03-02T01:00:00Z'), toFake: ['Date'] });
  store = openWorkshop();
  await store.call.staff.signOut();
});

const wrongPin = '9999';
const failed = { code: 'LOGIN_FAILED', message: 'Username atau PIN salah' };
const locked = { code: 'LOGIN_LOCKED', message: 'Terlalu banyak percobaan. Coba lagi dalam 30 detik.' };

/**
 * Expects LOGIN_FAILED every time, so it also proves that no lock was in force yet. The attempt
 * that causes a lock still gets this answer; only the next one hears LOGIN_LOCKED.
 */
async function failTimes(count: number, username: string): Promise<void> {
  for (let index = 0; index < count; index++) {
    await expect(store.call.staff.signIn(username, wrongPin)).rejects.toMatchObject(failed);
  }
}

/**
 * Reads the database on each call. Two empty lists mean that a refused sign-in wrote nothing.
 */
const traces = () => ({
  user: store.database.selectAll('SELECT last_login_at FROM users WHERE last_login_at IS NOT NULL'),
  log: store.database.selectAll("SELECT user_id FROM audit_logs WHERE action = 'LOGIN'"),
});

test('a right PIN signs in, leaves its trace, and lets the person work', async () => {
  // Spaces and capitals in the typed name don't matter: this has to find the account "ani".
  const session = await store.call.staff.signIn('  ANI ', testPin);

  expect(session).toMatchObject({ name: 'Ani', systemRole: 'OWNER' });
  expect(traces()).toEqual({
    user: [{ last_login_at: '2026-03-02T01:00:00.000Z' }],
    log: [{ user_id: session.userId }],
  });
  await expect(store.call.staff.listRoles()).resolves.toHaveLength(8);
  await store.call.staff.signOut();
  await expect(store.call.staff.listRoles()).rejects.toMatchObject({ code: 'UNAUTHENTICATED' });
});

test('the fifth wrong PIN in a row locks the name for 30 seconds, and each one after that again', async () => {
  await failTimes(4, 'ani');
  // The right PIN ends the row of four. Without that, the first of the next five would already be
  // the fifth and the others would meet the lock.
  await store.call.staff.signIn('ani', testPin);

  await failTimes(5, 'ani');
  vi.advanceTimersByTime(29_999);
  // One millisecond before the end even the right PIN is refused, because the lock is checked
  // before the PIN. Such an attempt isn't counted, so it doesn't prolong the lock.
  await expect(store.call.staff.signIn(' Ani', testPin)).rejects.toMatchObject(locked);
  vi.advanceTimersByTime(1);
  // At 30,000 ms the name is open again, but the earlier failures still count: one more wrong PIN
  // is enough for a new lock.
  await failTimes(1, 'ani');
  await expect(store.call.staff.signIn('ani', testPin)).rejects.toMatchObject(locked);
  vi.advanceTimersByTime(30_000);
  await expect(store.call.staff.signIn('ani', testPin)).resolves.toMatchObject({ name: 'Ani' });
});

test('a clock that is set back locks nobody out for longer', async () => {
  await failTimes(5, 'ani');
  // A whole day back, so a lock judged by its end time alone would last a day and 30 seconds.
  vi.setSystemTime('2026-03-01T01:00:00Z');
  await expect(store.call.staff.signIn('ani', testPin)).resolves.toMatchObject({ name: 'Ani' });
});

test('after the third wrong PIN in a row, help is offered until the right one comes', async () => {
  // The list is sorted by name, so the first flag is Ani's and the second Budi's.
  const needsHelp = async () => (await store.call.staff.listSignInUsers()).map((user) => user.hasForgottenPin);
  addStaff(store, 'Budi', 'CASHIER');
  await failTimes(2, 'ani');
  expect(await needsHelp()).toEqual([false, false]);
  await failTimes(1, 'ani');
  expect(await needsHelp()).toEqual([true, false]);
  await store.call.staff.signIn('ani', testPin);
  expect(await needsHelp()).toEqual([false, false]);
});

test('a name that nobody has is locked like a real one', async () => {
  // Wrong answers are counted by the typed name, before it matters whether an account exists.
  await failTimes(5, 'siapa');
  await expect(store.call.staff.signIn('siapa', wrongPin)).rejects.toMatchObject(locked);
});

// The first two are never found by the query; the third is found, but its hash can't match. All
// must end in the same LOGIN_FAILED as a wrong PIN.
test.each([
  ['inactive', { active: false }],
  ['deleted', { deleted_at: '2026-01-01T00:00:00.000Z' }],
  ['without a sound PIN hash', { pin_hash: 'x' }],
])('nobody %s signs in', async (_, change) => {
  addStaff(store, 'Budi', 'CASHIER', change);
  await expect(store.call.staff.signIn('budi', testPin)).rejects.toMatchObject(failed);
});

test("only this outlet's staff can pick their name or sign in", async () => {
  const here = currentLocationId(store.database);
  const elsewhere = addOutlet(store, 'Cabang Timur');
  addStaff(store, 'budi', 'CASHIER', { location_ids_json: JSON.stringify([elsewhere, here]) });
  addStaff(store, 'Sari', 'CASHIER', { location_ids_json: JSON.stringify([elsewhere]) });
  addStaff(store, 'Tono', 'CASHIER', { active: false });

  // Changed 59 days before the test's clock, so outside the 30 days in which Tono is still listed.
  addStaff(store, 'Wati', 'CASHIER', { active: false, updated_at: '2026-01-02T00:00:00.000Z' });

  expect((await store.call.staff.listSignInUsers()).map(({ name }) => name)).toEqual(['Ani', 'budi']);
  // Who left long ago doesn't look for their name any more.
  expect(await store.call.staff.listSwitchedOffUsers()).toEqual(['Tono']);
  // Sari's PIN is right, so it is the outlet that stops her. That happens before anything is
  // written, which the two checks below rely on.
  await expect(store.call.staff.signIn('sari', testPin)).rejects.toMatchObject({
    code: 'LOCATION_NOT_ALLOWED',
    message: 'Anda tidak ditugaskan di cabang "Toko Utama". Hubungi pemilik untuk mengatur cabang penempatan.',
  });
  expect(traces()).toEqual({ user: [], log: [] });
  expect(store.services.session).toBeNull();
});

test("whoever comes next works at the device's own outlet, not at the one managed before", async () => {
  const here = currentLocationId(store.database);
  const elsewhere = addOutlet(store, 'Cabang Timur');
  addStaff(store, 'Budi', 'CASHIER', { location_ids_json: JSON.stringify([here]) });

  // Budi may work only here. If signing in judged him by the managed outlet, he would be refused.
  manageOutlet(store.database, elsewhere);
  await store.call.staff.signIn('budi', testPin);
  expect(currentLocationId(store.database)).toBe(here);

  manageOutlet(store.database, elsewhere);
  await store.call.staff.signOut();
  expect(currentLocationId(store.database)).toBe(here);
});
