/*
 * Runs the whole setup on a fresh device and looks at what it leaves in the database and the
 * session. The three cases cover a setup that succeeds, one where a step after the store's
 * creation fails, and one refused before anything is written. All use the same valid input, which
 * the last case spoils with a PIN that is too short.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { verifyPin } from '../core/pin.ts';
import { readMeta, readSetting } from '../core/settings.ts';
import { openFreshDevice } from '../testing/test-store.ts';

const setup = {
  store: { name: 'Bengkel Maju', address: null, phone: null },
  owner: { name: 'Ani', phone: null, username: 'ani', pin: '2468' },
  workshopMode: 'CAR',
  heardFrom: 'TEMAN',
} as const;

test('the wizard ends with a store whose owner is signed in', async () => {
  const { call, database } = openFreshDevice();
  // An empty list means that no step after the creation failed.
  expect(await call.workshop.setUpWorkshop(setup)).toEqual([]);

  expect(await call.app.loadRootState()).toMatchObject({
    setupComplete: true,
    session: { name: 'Ani', systemRole: 'OWNER' },
  });
  const owner = database.selectOne<{ id: string; pin_hash: string }>('SELECT id, pin_hash FROM users');
  expect(verifyPin('2468', owner?.pin_hash as string)).toBe(true);
  expect(readSetting(database, 'workshop', v.unknown())).toEqual({ mode: 'CAR' });
  expect(readMeta(database, 'heard_from')).toBe('TEMAN');

  const entries = database.selectAll<{ action: string; user_id: string; after_json: string }>(
    'SELECT * FROM audit_logs ORDER BY rowid',
  );
  expect(entries.map(({ action }) => action)).toEqual([
    ...['SETUP_INITIALIZE', 'ACCEPT_TERMS', 'UPDATE'],
    // The services that it begins with.
    ...['CREATE', 'CREATE', 'CREATE', 'CREATE'],
    // How the store's customers pay.
    'UPDATE',
  ]);
  // A set of one: the owner is on record for each entry, including those written before the
  // session was set.
  expect(new Set(entries.map(({ user_id }) => user_id))).toEqual(new Set([owner?.id]));
  expect(JSON.parse(entries[1]?.after_json as string)).toMatchObject({
    version: 'syarat:2026-10-24;privasi:2026-10-25',
    device: 'Test phone',
  });
});

test('an owner whose consent could not be noted is let in all the same, and told', async () => {
  const { call, database } = openFreshDevice();
  // Aborts only the insert of the consent entry. The store's own entries pass, so the failure
  // falls after the store has been made.
  database.execute(
    "CREATE TRIGGER broken BEFORE INSERT ON audit_logs WHEN NEW.action = 'ACCEPT_TERMS' BEGIN SELECT RAISE(ABORT, 'penuh'); END",
  );
  // The call resolves with the one failure instead of rejecting, which is how the owner still gets
  // in.
  expect(await call.workshop.setUpWorkshop(setup)).toMatchObject([{ message: expect.stringMatching('penuh') }]);
  expect(await call.app.loadRootState()).toMatchObject({ setupComplete: true, session: { name: 'Ani' } });
  expect(readSetting(database, 'workshop', v.unknown())).toEqual({ mode: 'CAR' });
});

test('a refused store leaves the device as it was', async () => {
  const { call, database } = openFreshDevice();
  // Comparing the change counter catches a write to any table, not just those that the root state
  // reads.
  const before = database.totalChangeCount();
  await expect(call.workshop.setUpWorkshop({ ...setup, owner: { ...setup.owner, pin: '1' } })).rejects.toThrow(
    'PIN harus',
  );
  expect(database.totalChangeCount()).toBe(before);
  expect(await call.app.loadRootState()).toMatchObject({ setupComplete: false, session: null });
});
