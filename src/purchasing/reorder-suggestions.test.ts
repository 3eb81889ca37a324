import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { addGoods, addProduct, unitId, withVariants } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('goods at their minimum are proposed up to twice of it, in whole units', async () => {
  const store = openWorkshop();
  const litre = unitId(store, 'l');
  const add = (name: string, minStockMilli: number, stockMilli: number) =>
    addGoods(store, { name, unitId: litre, minStockMilli, initialStockMilli: stockMilli, costPrice: 2500 });
  add('Aditif', 1500, 200);
  add('Banyak', 1000, 1001);
  add('Cukup', 0, 0);
  add('Oli', 5000, 0);
  add('Pas', 1000, 1000);
  const gone = add('Hilang', 1000, 0);
  updateWhere(store.database, 'item_variants', { archived: true }, 'id = ?', [gone]);
  const minus = add('Minus', 5000, 1000);
  updateWhere(store.database, 'stock_levels', { on_hand_milli: -2000 }, 'variant_id = ?', [minus]);
  addProduct(store, withVariants([{ name: 'Kecil' }], { name: 'Ban', unitId: litre, minStockMilli: 1000 }));

  const { suggestions, mayOrder } = await store.call.purchasing.listReorderSuggestions();
  expect(mayOrder).toBe(true);
  expect(
    suggestions.map(({ name, suggestedQtyMilli, estimatedCost }) => [name, suggestedQtyMilli, estimatedCost]),
  ).toEqual([
    ['Minus', 12_000, 30_000],
    ['Oli', 10_000, 25_000],
    ['Aditif', 3000, 7500],
    ['Ban', 2000, 0],
    ['Pas', 1000, 2500],
  ]);
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await expect(store.call.purchasing.listReorderSuggestions()).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
