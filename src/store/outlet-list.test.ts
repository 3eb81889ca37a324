/*
 * Checks the order and content of the outlet list, and when there are branches to choose from.
 * Both tests begin with the main outlet, "Toko Utama", and add others to it.
 */
import { expect, test } from 'vitest';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('the list shows every outlet that is not deleted, and which one this device works in', async () => {
  const store = openWorkshop();
  // Barat would come first by name, yet is expected last because it is closed; the open ones
  // follow the main one by name.
  addOutlet(store, 'Barat', { active: false });
  addOutlet(store, 'Utara');
  addOutlet(store, 'Timur', { latitude_e6: -6_914_744 });
  addOutlet(store, 'Lama', { deleted_at: '2026-01-01T00:00:00.000Z' });
  expect((await store.call.store.loadOutletList()).outlets).toMatchObject([
    { name: 'Toko Utama', isDevice: true },
    { name: 'Timur', isDevice: false, latitude_e6: -6_914_744 },
    { name: 'Utara' },
    { name: 'Barat' },
  ]);
});

test('lists can be narrowed to the outlets that somebody sees, if these are several', async () => {
  const store = openWorkshop();
  const choices = async () => (await store.call.store.listBranchChoices()).map(({ name }) => name);
  // A single outlet leaves nothing to narrow, so the list is empty instead of holding one name.
  expect(await choices()).toEqual([]);
  const east = addOutlet(store, 'Timur');
  const closed = addOutlet(store, 'Utara', { active: false });
  addOutlet(store, 'Gudang', { type: 'WAREHOUSE' });
  // The closed outlet can still be chosen; the warehouse can't.
  expect(await choices()).toEqual(['Toko Utama', 'Timur', 'Utara']);

  const assignedTo = (...ids: string[]) => ({ location_ids_json: JSON.stringify(ids) });
  workAs(store, addStaff(store, 'Budi', 'CASHIER', assignedTo(east, closed)));
  expect(await choices()).toEqual(['Timur', 'Utara']);
  workAs(store, addStaff(store, 'Citra', 'CASHIER', assignedTo(east)));
  expect(await choices()).toEqual([]);
});
