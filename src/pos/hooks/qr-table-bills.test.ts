import { expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

test('a voided payment leaves the bill of its table, and the others stay on it', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  addTables(store, 'online_orders');
  const coffee = addGoods(store, { sellPrice: 20_000 });
  const sales = [await sell(store, [[coffee, 1_000]]), await sell(store, [[coffee, 2_000]])];
  const round = (cups: number) => ({
    subtotal: 20_000 * cups,
    discount: 1_000,
    total: 20_000 * cups - 1_000,
    discounts: [{ label: 'Promo', amount: 1_000 }],
    lines: [{ id: 'coffee', unitPrice: 20_000, qtyMilli: 1_000 * cups, discount: 1_000, total: 20_000 * cups - 1_000 }],
  });
  const receipts = sales.map(({ saleId, number }, index) => ({
    ...round(index + 1),
    saleId,
    number,
    couponCode: `KOPI${index}`,
  }));
  const order = { number: 'Q-1', customer_name: '', customer_phone: '', fulfillment: '', payment_method: '' };
  const stamps = { placed_at: '', created_at: '', updated_at: '' };
  insertRow(database, 'online_orders', {
    ...order,
    ...stamps,
    id: 'order',
    channel: 'QR_TABLE',
    status: 'ACCEPTED',
    bill_json: JSON.stringify({ receipts, open: round(4) }),
  });
  const stored = () => {
    const row = database.selectOne<{ bill: string; history: string }>(
      'SELECT bill_json AS bill, history_json AS history FROM online_orders',
    );
    return { bill: JSON.parse(String(row?.bill)), history: JSON.parse(String(row?.history)) };
  };

  const [first, second] = sales;
  await call.sales.voidSale(String(first?.saleId), 'Salah input');
  expect(stored()).toMatchObject({
    bill: {
      total: 118_000,
      discounts: [{ label: 'Promo', amount: 2_000 }],
      paid: false,
      couponCode: 'KOPI1',
      lines: [{ id: 'coffee', qtyMilli: 6_000, total: 118_000 }],
      receipts: [{ saleId: second?.saleId }],
      voidedReceipts: [{ saleId: first?.saleId, number: first?.number, total: 19_000 }],
    },
    history: [{ status: 'ACCEPTED', by: null, note: `Struk ${first?.number} dibatalkan kasir` }],
  });
  await call.sales.voidSale(String(second?.saleId), 'Salah input');
  expect(stored().bill).toMatchObject({ ...round(4), couponCode: null, receipts: [] });
  expect(stored().bill.voidedReceipts).toHaveLength(2);
});
