import { expect, test } from 'vitest';
import { makeOperatorCode } from '../../../server/access/join-codes.ts';
import { database } from '../../../server/testing/test-database.ts';
import { loadSyncSettings } from '../../core/sync-settings.ts';
import { SyncedDevices } from '../../testing/synced-devices.ts';
import { openFreshDevice, startRestored } from '../../testing/test-store.ts';

test('who has begun a store by mistake joins the right one, and keeps a backup of the first', async () => {
  const devices = new SyncedDevices();
  const ani = await devices.begin();
  const budi = await devices.letIn();
  const phone = openFreshDevice();
  devices.goOnWith(budi, phone);
  const owner = { name: 'Budi', phone: null, username: 'budi', pin: '1234' };
  const store = { name: 'Bengkel Keliru', address: null, phone: null };
  await phone.call.workshop.setUpWorkshop({ store, owner, workshopMode: 'MOTOR', heardFrom: null });

  const storeId = String(loadSyncSettings(ani.store.database).storeId);
  const code = String((await makeOperatorCode(database, storeId))?.code);
  await expect(phone.call.sync.comeBackByCode(code)).rejects.toMatchObject({ code: 'OTHER_BUSINESS' });
  expect(phone.services.serverAccess.apiToken()).toBeNull();
  // The refusal hasn't used the code up.
  await expect(phone.call.dataIo.leaveForOtherStore(code)).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  const [backup] = phone.backupFiles.files.keys();
  expect(await phone.call.dataIo.loadRestoreQuestion(String(backup))).toMatchObject({ businessName: 'Bengkel Keliru' });

  devices.goOnWith(budi, startRestored(phone));
  expect(await budi.store.call.store.isLetIn()).toBe(true);
  expect(await budi.store.call.store.joinStore('H2')).toBe('Bengkel Maju');
  expect(budi.store.database.selectAll('SELECT name FROM users')).toEqual([{ name: 'Ani' }]);
  // The phone is as good as an empty one, and nobody could sign in there who has forgotten the PIN.
  expect(await budi.store.call.staff.listOwnersForNewPin()).toMatchObject([{ name: 'Ani' }]);
});
