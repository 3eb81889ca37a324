import { expect, test } from 'vitest';
import { addProduct, withVariants } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { loadVariantSummary, lotTrackingAvailable } from './variant-summary.ts';

test('documents name a variant with its product, and only stocked goods track lots', () => {
  const store = openWorkshop();
  const { database } = store;
  const [oil, service] = [
    addProduct(store, withVariants([{ name: '1 L' }])),
    addProduct(store, withVariants([{}], { name: 'Servis', itemType: 'SERVICE' })),
  ].map(({ variantIds }) => String(variantIds[0]));
  database.execute("UPDATE items SET track_lot = 1; UPDATE item_variants SET deleted_at = '2026'");
  expect(loadVariantSummary(database, String(oil))).toMatchObject({ label: 'Oli mesin - 1 L', trackLot: true });
  expect(loadVariantSummary(database, String(service))).toMatchObject({ label: 'Servis', trackLot: false });
  expect(loadVariantSummary(database, 'gone')).toBeNull();
});

test('lots are tracked where the store keeps them and the module is on', () => {
  const { context, database } = openWorkshop();
  expect(lotTrackingAvailable(context)).toBe(false);
  database.execute('CREATE TABLE stock_lots (id TEXT)');
  expect(lotTrackingAvailable(context)).toBe(true);
  database.execute("INSERT INTO module_flags (key, enabled, updated_at) VALUES ('inventory_advanced', 0, '2026')");
  expect(lotTrackingAvailable(context)).toBe(false);
});
