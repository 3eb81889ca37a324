import { expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';
import { openTableCart } from './table-orders.ts';

test('a voided payment leaves the bill of its table, and the others stay on it', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  addTables(store, 'dining_tables', 'fnb_orders', 'fnb_order_items', 'online_orders', 'online_order_items');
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

test('guests pay in rounds, each with its part of the service charge, until nothing is open', async () => {
  const store = openWorkshop();
  const { database } = store;
  addTables(store, 'dining_tables', 'fnb_orders', 'fnb_order_items', 'online_orders', 'online_order_items');
  addTables(store, 'modifier_groups', 'modifier_options');
  const stamps = { created_at: '', updated_at: '' };
  const table = { id: 'table', number: 'F-1', opened_at: '', service_charge_bps: 1000 };
  insertRow(database, 'fnb_orders', { ...table, ...stamps });
  const guest = { customer_name: '', customer_phone: '', fulfillment: '', payment_method: '', placed_at: '' };
  const order = { id: 'order', number: 'Q-1', channel: 'QR_TABLE', fnb_order_id: 'table' };
  insertRow(database, 'online_orders', { ...order, ...guest, ...stamps });
  const [soup, rice] = [20_000, 10_000].map((sellPrice) => addGoods(store, { sellPrice }));
  const cook = (id: string, variant_id = '', note: string | null = null) =>
    insertRow(database, 'fnb_order_items', { id, order_id: 'table', variant_id, qty_milli: 1_000, note, ...stamps });
  const ask = (id: string, variant_id = '') =>
    insertRow(database, 'online_order_items', {
      id: `guest-${id}`,
      order_id: 'order',
      variant_id,
      item_name: '',
      qty_milli: 1_000,
      fnb_item_id: id,
      ...stamps,
    });
  cook('soup', soup);
  cook('rice', rice);
  ask('soup', soup);
  ask('rice', rice);
  // The kitchen has split the soups since.
  cook('soup-2', soup, 'Pedas · QR Q-1');

  const pay = async (...keys: string[]) => {
    const lines = openTableCart(store.context, 'table').lines.filter(({ key }) => keys.includes(key));
    await sell(store, [], { lines });
    database.execute('UPDATE fnb_order_items SET sale_id = 1 WHERE id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(keys),
    ]);
    return JSON.parse(
      String(database.selectOne<{ bill: string }>('SELECT bill_json AS bill FROM online_orders')?.bill),
    );
  };
  expect(await pay('soup')).toMatchObject({
    paid: false,
    total: 20_000 + 33_000,
    serviceCharge: 3_000,
    open: { total: 33_000, lines: [{ id: 'guest-rice' }, { id: 'guest-soup' }] },
    receipts: [{ total: 20_000, lineIds: ['guest-soup'] }],
  });
  expect(await pay('rice', 'soup-2', 'fnb-service-charge')).toMatchObject({
    paid: true,
    open: null,
    total: 20_000 + 33_000,
    lines: [{ id: 'guest-soup', qtyMilli: 2_000, paid: true }, { id: 'guest-rice' }],
  });
  expect(() => openTableCart(store.context, 'table')).toThrow('Tidak ada item yang belum dibayar pada bill ini');
});
