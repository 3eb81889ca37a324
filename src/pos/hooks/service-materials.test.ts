import { expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { writeSetting } from '../../core/settings.ts';
import { addGoods, addService } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

test('work uses up its materials until it is voided, where the store counts them', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  addTables(store, 'service_materials');
  const wax = addGoods(store, { costPrice: 40_000, initialStockMilli: 1_000 });
  const service = addService(store, 'Poles', 90_000);
  const material = { id: 'm', service_variant_id: service, material_variant_id: wax, created_at: '', updated_at: '' };
  insertRow(database, 'service_materials', { ...material, qty_milli: 75 });
  const stock = () => database.selectOne('SELECT on_hand_milli, avg_cost FROM stock_levels');
  const before = stock();

  for (const care of [null, { serviceTypes: [] }, { serviceTypes: ['SALON'], materialUsage: false }]) {
    writeSetting(database, 'care', care);
    await sell(store, [[service, 2_000]]);
  }
  expect(stock()).toEqual(before);

  writeSetting(database, 'care', { serviceTypes: ['SALON'] });
  const { saleId } = await sell(store, [[service, 2_000]]);
  expect(stock()).toEqual({ on_hand_milli: 850, avg_cost: 40_000 });
  expect(database.selectOne('SELECT cost_total FROM sales WHERE id = ?', [saleId])).toEqual({ cost_total: 6_000 });
  await call.sales.voidSale(saleId, 'Salah input');
  expect(stock()).toEqual(before);
});
