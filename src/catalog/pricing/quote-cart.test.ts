import { afterEach, expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { currentLocationId } from '../../core/location.ts';
import { allTables, createTableSql } from '../../core/schema/contract.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { registerSaleHooks } from './sale-hooks.ts';

afterEach(() => registerSaleHooks([]));

const stamps = { created_at: '2026-01-01T00:00:00.000Z', updated_at: '2026-01-01T00:00:00.000Z' };

function addVariant({ database }: TestStore, id: string, sellPrice: number, variantName = ''): void {
  insertRow(database, 'items', { id: `item-${id}`, name: 'Oli mesin', ...stamps });
  insertRow(database, 'item_variants', {
    id,
    item_id: `item-${id}`,
    name: variantName,
    is_default: variantName === '',
    sell_price: sellPrice,
    ...stamps,
  });
}

test("takes the outlet's price, the tiers of the customer's group and the promotions that run here", async () => {
  const store = openWorkshop();
  const { database, call } = store;
  const here = currentLocationId(database);
  addVariant(store, 'oil', 50_000, '1 L');
  addVariant(store, 'bolt', 5_000);
  const outletPrice = { variant_id: 'oil', ...stamps };
  insertRow(database, 'location_prices', { ...outletPrice, id: 'p1', location_id: here, price: 48_000 });
  insertRow(database, 'location_prices', { ...outletPrice, id: 'p2', location_id: 'elsewhere', price: 1 });
  const tier = { variant_id: 'oil', ...stamps };
  insertRow(database, 'price_tiers', { ...tier, id: 't1', customer_group: 'Bengkel', price: 40_000 });
  insertRow(database, 'price_tiers', { ...tier, id: 't2', customer_group: 'Ojek', price: 30_000 });
  insertRow(database, 'price_tiers', { ...tier, id: 't3', customer_group: '', min_qty_milli: 10_000, price: 45_000 });
  insertRow(database, 'customers', { id: 'c', name: 'Budi', customer_group: 'Bengkel', ...stamps });
  const promotion = {
    name: 'Promo baut',
    type: 'PERCENT_OFF',
    scope: 'VARIANT',
    target_ids_json: '["bolt"]',
    ...stamps,
  };
  const elsewhere = JSON.stringify(['elsewhere']);
  insertRow(database, 'promotions', { ...promotion, id: 'pr1', value: 9000, location_ids_json: elsewhere });
  insertRow(database, 'promotions', { ...promotion, id: 'pr2', value: 8000, active: false });
  insertRow(database, 'promotions', {
    ...promotion,
    id: 'pr3',
    value: 1000,
    ends_at: '2026-01-02',
    location_ids_json: '[',
    days_of_week_json: '[9]',
  });

  const lines = [
    { key: 'l0', variantId: 'oil', qtyMilli: 1000 },
    { key: 'l1', variantId: 'bolt', qtyMilli: 2000 },
  ];
  const lastMoment = new Date('2026-01-02T07:00');
  expect(await call.catalog.quoteCart({ lines }, lastMoment)).toMatchObject({
    lines: [
      { name: 'Oli mesin - 1 L', unitPrice: 48_000 },
      { name: 'Oli mesin', lineDiscount: 1_000 },
    ],
    promotions: [{ id: 'pr3', amount: 1_000 }],
    grandTotal: 57_000,
  });
  expect((await call.catalog.quoteCart({ lines, customerId: 'c' })).lines[0]).toMatchObject({
    basePrice: 48_000,
    unitPrice: 40_000,
  });
});

test('asks every sale hook, and the later one wins a price', async () => {
  const store = openWorkshop();
  addVariant(store, 'oil', 50_000);
  addVariant(store, 'bolt', 5_000);
  registerSaleHooks([
    {
      quoteExtras: () => ({ priceOverrides: new Map([['l0', 1]]), labels: new Map([['l0', 'Hadiah']]) }),
      quoteDiscount: (_context, { couponCode }, _at, lines) => ({
        label: `Voucher ${couponCode}`,
        amounts: new Map(lines.map(({ key }) => [key, 500])),
      }),
    },
    {
      quoteExtras: () => ({
        priceOverrides: new Map([['l0', 0]]),
        promotions: [
          { id: 'tier:GOLD', name: 'Member', type: 'PERCENT_OFF', scope: 'ALL', targetIds: new Set(), value: 1000 },
        ],
      }),
    },
  ]);

  const quote = await store.call.catalog.quoteCart({
    lines: [
      { key: 'l0', variantId: 'oil', qtyMilli: 1000 },
      { key: 'l1', variantId: 'bolt', qtyMilli: 1000 },
    ],
    couponCode: 'HEMAT',
  });
  expect(quote).toMatchObject({
    lines: [
      { unitPrice: 0, note: 'Hadiah' },
      { promotionId: 'tier:GOLD', promotionDiscount: 1_000 },
    ],
    hookDiscounts: [{ label: 'Voucher HEMAT', amount: 500 }],
    couponApplied: true,
    grandTotal: 4_000,
  });
});

test('knows options and staff levels where the build has them', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  addVariant(store, 'wash', 50_000);
  const line = { key: 'l0', variantId: 'wash', qtyMilli: 1000, modifierOptionIds: ['wax'], staffUserId: 'budi' };
  await expect(call.catalog.quoteCart({ lines: [line] })).rejects.toThrow(
    'Pilihan tambahan (modifier) tidak ditemukan',
  );

  for (const name of ['modifier_groups', 'modifier_options', 'care_staff', 'care_level_prices'] as const) {
    database.execute(createTableSql({ name, ...allTables[name] }));
  }
  insertRow(database, 'modifier_groups', { id: 'g', name: 'Tambahan', ...stamps });
  insertRow(database, 'modifier_options', { id: 'wax', group_id: 'g', name: 'Wax', price_delta: 10_000, ...stamps });
  insertRow(database, 'care_staff', { user_id: 'budi', level: 2, ...stamps });
  const levelPrice = { variant_id: 'wash', level: 2, ...stamps };
  insertRow(database, 'care_level_prices', { ...levelPrice, id: 'c1', price: 60_000 });
  insertRow(database, 'care_level_prices', { ...levelPrice, id: 'c2', price: 70_000 });

  expect((await call.catalog.quoteCart({ lines: [line] })).lines[0]).toMatchObject({
    unitPrice: 70_000,
    modifiers: [{ optionId: 'wax', groupName: 'Tambahan', name: 'Wax', priceDelta: 10_000 }],
  });
});

test('refuses a quantity of nothing', async () => {
  const lines = [{ key: 'l0', variantId: 'oil', qtyMilli: 0 }];
  await expect(openWorkshop().call.catalog.quoteCart({ lines })).rejects.toThrow('Jumlah barang harus lebih dari 0');
});
