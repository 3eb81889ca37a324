import { expect, test } from 'vitest';
import { findRow } from '../core/database/rows.ts';
import { addProduct, goods } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { warrantyTermText } from './warranty-term.ts';

test.each([
  [30, 0, '30 hari'],
  [0, 5000, '5.000 km'],
  [90, 10_000, '90 hari atau 10.000 km'],
  [null, 0, 'Tanpa garansi'],
])('%s days and %s km read "%s"', (days, km, text) => {
  expect(warrantyTermText({ days, km })).toBe(text);
});

test('a part gets its warranty, and gives it up again', async () => {
  const store = openWorkshop();
  const { loadPartWarranties, setItemWarranty } = store.call.priceList;
  const { itemId } = addProduct(store, goods({ name: 'Aki' }));
  addProduct(store, goods({ name: 'Busi' }));
  const item = () => findRow(store.database, 'items', itemId);
  await setItemWarranty(itemId, { days: 180, km: null });
  expect(item()).toMatchObject({ warranty_days: 180, warranty_km: null, version: 2 });
  expect(await loadPartWarranties({ search: 'ak', limit: 10 })).toEqual([
    { id: itemId, name: 'Aki', isService: false, days: 180, km: null },
  ]);
  await setItemWarranty(itemId, { days: null, km: null });
  expect(item()).toMatchObject({ warranty_days: null });

  await expect(setItemWarranty(itemId, { days: 3651, km: 0 })).rejects.toThrow('Garansi hari 0–3650');
  await expect(setItemWarranty(itemId, { days: 0, km: 100_001 })).rejects.toThrow('Garansi KM 0–100.000');
  await expect(setItemWarranty('gone', { days: 0, km: 0 })).rejects.toThrow('Jasa / part tidak ditemukan');
});
