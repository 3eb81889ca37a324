import { expect, test } from 'vitest';
import { writeSetting } from '../../core/settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addProduct, goods } from '../../testing/test-products.ts';
import { openWorkshop } from '../../testing/test-store.ts';

test("a member's tier takes its part off goods that are still sold", async () => {
  const store = openWorkshop();
  const { database, call } = store;
  const [oil, old] = ['Oli', 'Aki lama'].map((name) =>
    String(addProduct(store, goods({ name, sellPrice: 50_000 })).variantIds[0]),
  ) as [string, string];
  database.execute("UPDATE items SET archived = 1 WHERE name = 'Aki lama'");
  const tier = { key: 'GOLD', name: 'Gold', minSpendYear: 0, multiplierBps: 10_000, discountBps: 500 };
  writeSetting(database, 'loyalty', { enabled: true, tiers: [tier] });
  const quoteFor = (customerId: string | null) =>
    call.quoteCart({
      customerId,
      lines: [
        { key: 'l0', variantId: oil, qtyMilli: 1_000 },
        { key: 'l1', variantId: old, qtyMilli: 1_000 },
      ],
    });

  expect(await quoteFor(addCustomer(store, 'Budi', { tier: 'GOLD' }))).toMatchObject({
    lines: [
      { promotionId: 'tier:GOLD', promotionLabel: 'Diskon member Gold', lineDiscount: 2_500 },
      { lineDiscount: 0 },
    ],
  });
  for (const customerId of [null, addCustomer(store, 'Citra'), addCustomer(store, 'Dewi', { tier: 'OLD' })]) {
    expect((await quoteFor(customerId)).discountTotal).toBe(0);
  }
});
