/*
 * Checks the order in which outlets are listed and which of them the filters leave out.
 */
import { expect, test } from 'vitest';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { listLocations } from './outlets.ts';

test('the main outlet comes first and closed ones last, whatever the case of their names', () => {
  const store = openWorkshop();
  addOutlet(store, 'Cabang', { active: false });
  addOutlet(store, 'timur', { code: 'TMR' });
  addOutlet(store, 'Utara');
  addOutlet(store, 'Gudang', { type: 'WAREHOUSE' });
  addOutlet(store, 'Lama', { deleted_at: '2026-01-01T00:00:00.000Z' });
  const names = (filter?: Parameters<typeof listLocations>[1]) =>
    listLocations(store.database, filter).map(({ name }) => name);

  // "Cabang" is last because it is inactive, despite its C, and the deleted "Lama" is missing.
  // Compared by character codes with their case kept, "Utara" would precede "timur".
  expect(names()).toEqual(['Toko Utama', 'Gudang', 'timur', 'Utara', 'Cabang']);
  expect(names({ activeOnly: true, storesOnly: true })).toEqual(['Toko Utama', 'timur', 'Utara']);
});
