/*
 * Plays out two owners taking each other's ownership away on two devices that haven't exchanged
 * data since, then lets the devices meet. The same story runs twice, once by switching the
 * accounts off and once by making them cashiers. Both devices must start from the same synced
 * staff, or neither owner could change the other.
 */
import { expect, test } from 'vitest';
import type { SystemRole } from '../core/config/roles.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addStaff, roleIdOf, workAs } from '../testing/test-staff.ts';
import type { TestStore } from '../testing/test-store.ts';
import { listOwners } from './forgotten-pin.ts';

test.each<[what: string, role: SystemRole, active: boolean]>([
  ['switch each other off', 'OWNER', false],
  ['make each other cashiers', 'CASHIER', true],
])('when two owners %s, the last one stays', async (_, role, active) => {
  const devices = new SyncedDevices();
  const first = await devices.begin();
  const ani = first.store.context.session.userId;
  const bela = addStaff(first.store, 'Bela', 'OWNER');
  await devices.sync(first);
  const second = await devices.join();
  workAs(second.store, bela);
  const remove = (id: string, name: string) => (store: TestStore) => {
    const change = { name, phone: null, roleId: roleIdOf(store, role), courier: false, active, newPin: null };
    return store.call.staff.updateStaff(id, change);
  };
  await devices.on(first, remove(bela, 'Bela'));
  await devices.on(second, remove(ani, 'Ani'));
  await devices.meet();
  // Ani is removed second, so hers is the newest log entry and keepAnOwner restores her. The array
  // must match in length too, so a second owner on either device fails.
  for (const { store } of devices.all) expect(listOwners(store.database)).toMatchObject([{ name: 'Ani' }]);
});
