import { expect, test } from 'vitest';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('the list shows every outlet that is not deleted, and which one this device works in', async () => {
  const store = openWorkshop();
  addOutlet(store, 'Barat', { active: false });
  addOutlet(store, 'Utara');
  addOutlet(store, 'Timur', { latitude_e6: -6_914_744 });
  addOutlet(store, 'Lama', { deleted_at: '2026-01-01T00:00:00.000Z' });
  expect(await store.call.store.listOutletRows()).toMatchObject([
    { name: 'Toko Utama', isDevice: true },
    { name: 'Timur', isDevice: false, latitude_e6: -6_914_744 },
    { name: 'Utara' },
    { name: 'Barat' },
  ]);
});
