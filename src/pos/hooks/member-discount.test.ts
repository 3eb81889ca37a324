import { expect, test } from 'vitest';
import { writeSetting } from '../../core/settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addGoods } from '../../testing/test-products.ts';
import { openWorkshop } from '../../testing/test-store.ts';

test("a member's tier takes its part off goods that are still sold, and off all that an order agreed on", async () => {
  const store = openWorkshop();
  const { database, call } = store;
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  const old = addGoods(store, { name: 'Aki lama', sellPrice: 50_000 });
  database.execute("UPDATE items SET archived = 1 WHERE name = 'Aki lama'");
  const tier = { key: 'GOLD', name: 'Gold', minSpendYear: 0, multiplierBps: 10_000, discountBps: 500 };
  writeSetting(database, 'loyalty', { enabled: true, tiers: [tier] });
  const quoteFor = (customerId: string | null, agreedBefore = false) =>
    call.catalog.quoteCart({
      customerId,
      agreedBefore,
      lines: [
        { key: 'l0', variantId: oil, qtyMilli: 1_000 },
        { key: 'l1', variantId: old, qtyMilli: 1_000 },
      ],
    });

  const budi = addCustomer(store, 'Budi', { tier: 'GOLD' });
  expect((await quoteFor(budi, true)).discountTotal).toBe(5_000);
  expect(await quoteFor(budi)).toMatchObject({
    lines: [
      { promotionId: 'tier:GOLD', promotionLabel: 'Diskon member Gold', lineDiscount: 2_500 },
      { lineDiscount: 0 },
    ],
  });
  for (const customerId of [null, addCustomer(store, 'Citra'), addCustomer(store, 'Dewi', { tier: 'OLD' })]) {
    expect((await quoteFor(customerId)).discountTotal).toBe(0);
  }
});
