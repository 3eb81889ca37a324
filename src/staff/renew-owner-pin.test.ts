/*
 * Follows an owner whose phone is lost: a second device joins the store with an operator's code,
 * sets a new PIN there and signs in with it. The way in closes with that first sign-in, and the
 * new PIN reaches the old phone once the devices meet.
 */
import { expect, test } from 'vitest';
import { makeOperatorCode } from '../../server/access/join-codes.ts';
import { database } from '../../server/testing/test-database.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';

test('an owner who gets in nowhere makes a new PIN on the phone that the operator lets in, and nobody after them', async () => {
  const devices = new SyncedDevices();
  const lost = await devices.begin();
  const { store } = await devices.letIn();
  const { staff, store: shop } = store.call;
  const { id } = lost.store.database.selectOne('SELECT id FROM users') as { id: string };
  const operatorCode = await makeOperatorCode(database, String(loadSyncSettings(lost.store.database).storeId));
  await shop.showJoinCode(String(operatorCode?.code));
  await shop.joinStore('H2');
  expect(await staff.listOwnersForNewPin()).toMatchObject([{ id, name: 'Ani' }]);
  await staff.renewOwnerPin(id, '8642');
  await staff.signIn('ani', '8642');
  expect(store.database.selectOne("SELECT note FROM audit_logs WHERE action = 'UPDATE_RESET_PIN'")).toEqual({
    note: 'PIN baru dengan kode dari tim Kovani',
  });

  // Signing out doesn't open the renewal again: the list is empty and a direct call is refused as
  // well.
  await staff.signOut();
  expect(await staff.listOwnersForNewPin()).toEqual([]);
  await expect(staff.renewOwnerPin(id, '1357')).rejects.toMatchObject({ code: 'FORBIDDEN' });
  await devices.meet();
  // The old PIN fails here because the synced account now carries the new hash.
  await expect(lost.store.call.staff.signIn('ani', '1234')).rejects.toMatchObject({ code: 'LOGIN_FAILED' });
});
