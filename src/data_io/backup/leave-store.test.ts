import { expect, test } from 'vitest';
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

  const { code } = await ani.store.call.sync.makeJoinCode(false);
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
});
