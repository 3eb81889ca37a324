import { expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { addProduct, goods } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

test('a voided payment leaves the bill of its table, and the others stay on it', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  addTables(store, 'online_orders');
  const [coffee] = addProduct(store, goods({ sellPrice: 20_000 })).variantIds;
  const sales = [await sell(store, [[String(coffee), 1_000]]), await sell(store, [[String(coffee), 2_000]])];
  const receipts = sales.map(({ saleId, number }, index) => {
    const total = 20_000 * (index + 1);
    const sums = { subtotal: total + 1_000, discount: 1_000, serviceCharge: 0, tax: 0, rounding: 0, total };
    return {
      ...sums,
      discounts: [{ label: 'Promo', amount: 1_000 }],
      saleId,
      number,
      couponCode: `KOPI${index}`,
      lines: [{ id: 'coffee', unitPrice: 21_000, qtyMilli: 1_000 * (index + 1), discount: 1_000, total, paid: true }],
    };
  });
  const order = { number: 'Q-1', customer_name: '', customer_phone: '', fulfillment: '', payment_method: '' };
  const stamps = { placed_at: '', created_at: '', updated_at: '' };
  insertRow(database, 'online_orders', {
    ...order,
    ...stamps,
    id: 'order',
    channel: 'QR_TABLE',
    status: 'ACCEPTED',
    bill_json: JSON.stringify({ paid: true, receipts, open: null }),
  });
  const stored = () => {
    const row = database.selectOne<{ bill: string; history: string }>(
      'SELECT bill_json AS bill, history_json AS history FROM online_orders',
    );
    return { bill: JSON.parse(String(row?.bill)), history: JSON.parse(String(row?.history)) };
  };

  const [first, second] = sales;
  await call.voidSale(String(first?.saleId), 'Salah input');
  expect(stored()).toMatchObject({
    bill: {
      total: 40_000,
      discounts: [{ label: 'Promo', amount: 1_000 }],
      paid: true,
      couponCode: 'KOPI1',
      lines: [{ id: 'coffee', qtyMilli: 2_000, paid: true }],
      receipts: [{ saleId: second?.saleId }],
      voidedReceipts: [{ saleId: first?.saleId, number: first?.number, total: 20_000 }],
    },
    history: [{ status: 'ACCEPTED', by: null, note: `Struk ${first?.number} dibatalkan kasir` }],
  });
  await call.voidSale(String(second?.saleId), 'Salah input');
  expect(stored().bill).toMatchObject({ total: 0, paid: false, couponCode: null, receipts: [] });
  expect(stored().bill.voidedReceipts).toHaveLength(2);
});
