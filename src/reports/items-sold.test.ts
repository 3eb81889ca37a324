import { expect, test } from 'vitest';
import type { Row } from '../core/schema/contract.ts';
import { salesSummary } from '../finance/sales-summary.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { itemsSold } from './items-sold.ts';

const always = ['2000', '3000'] as const;

test('what was sold is told with its revenue without tax and its cost, less what came back', async () => {
  const store = openWorkshop();
  await store.call.store.saveBusinessProfile({ taxRateBps: 1100, taxInclusive: true });
  const { id: categoryId } = store.database.selectOne(
    "SELECT id FROM categories WHERE name = 'Ban & aki'",
  ) as Row<'categories'>;
  const tyre = addGoods(store, {
    name: 'Ban',
    categoryId,
    sellPrice: 111_000,
    costPrice: 60_000,
    initialStockMilli: 9000,
  });
  const wash = addService(store, 'Cuci', 50_000);
  const sale = await sell(store, [
    [wash, 1000],
    [tyre, 3000],
  ]);
  await sell(store, [[tyre, 1000]], { payments: [{ method: 'TRANSFER', amount: 111_000 }] });
  await takeBack(store, sale, { 0: 1000, 1: 2000 });
  expect(itemsSold(store.context, always)).toMatchObject([
    { name: 'Ban', category: 'Ban & aki', qtyMilli: 2000, revenue: 200_000, cost: 120_000, transactions: 2 },
    { name: 'Cuci', qtyMilli: 0, revenue: 0, cost: 0, transactions: 1 },
  ]);
  expect(salesSummary(store.context, always).byMethod).toMatchObject([
    { method: 'CASH', amount: 383_000, verified: 383_000, pending: 0, mismatch: 0 },
    { method: 'TRANSFER', amount: 111_000, verified: 0, pending: 111_000, mismatch: 0 },
  ]);
});
