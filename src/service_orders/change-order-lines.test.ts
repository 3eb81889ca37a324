import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { saveWorkshopSettings } from '../store/workshop-settings.ts';
import { lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { catchAllVariantId } from './catch-all-variants.ts';
import type { OrderLineInput } from './order-line-input.ts';
import { getServiceOrderRow, serviceOrderLines } from './order-records.ts';
import { workshopDetails } from './workshop-details.ts';

let store: TestStore;
let order: string;
let service: string;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  order = addOrder(store);
  service = addService(store, 'Tune up', 75_000);
});

const change = (changes: Parameters<TestStore['call']['serviceOrders']['changeOrderLines']>[1]) =>
  store.call.serviceOrders.changeOrderLines(order, changes);
const add = (...added: Partial<OrderLineInput>[]) => change({ add: added.map(lineInput) });
const lines = () => serviceOrderLines(store.database, order);
const row = () => getServiceOrderRow(store.database, order);

test('two people change one order at a time, and neither loses what the other did', async () => {
  const [first, second, third] = await add(
    { description: 'Servis ringan', unitPrice: 50_000 },
    { description: 'Ganti oli', unitPrice: 20_000 },
    { description: 'Cuci', unitPrice: 10_000 },
  );
  const before = lines();
  vi.setSystemTime('2026-01-05T03:05:00Z');
  // The mechanic adds a finding and takes a job while the cashier, who has read the order before, is still typing.
  const mechanic = addStaff(store, 'Budi', 'PETUGAS');
  await change({
    add: [lineInput({ description: 'Rem tipis', needsPrice: true })],
    change: [{ id: String(first), staffUserId: mechanic }],
  });
  await change({ change: [{ id: String(first), unitPrice: 60_000 }], remove: [String(second)] });
  expect(
    lines().map(({ description, unit_price, staff_user_id, needs_price }) => [
      description,
      unit_price,
      staff_user_id,
      needs_price,
    ]),
  ).toEqual([
    ['Servis ringan', 60_000, mechanic, 0],
    ['Cuci', 10_000, null, 0],
    ['Rem tipis', 0, null, 1],
  ]);
  // A line that nobody touched keeps its time, so that another device's newer one isn't overruled.
  expect(lines().find(({ id }) => id === third)).toEqual(before[2]);
  expect(row().estimate_total).toBe(70_000);
});

test('the estimate has a new revision when something that the customer pays for changes, and only then', async () => {
  const revisionAfter = async (work: Promise<unknown>) => {
    await work;
    return workshopDetails(row()).estimateRev;
  };
  const [id] = await add({ description: 'Servis', unitPrice: 50_000 }, { description: 'Cuci', unitPrice: 1 });
  const line = String(id);
  const untouched = row();
  expect([
    await revisionAfter(change({})),
    await revisionAfter(change({ change: [{ id: line, staffUserId: addStaff(store, 'Budi', 'PETUGAS') }] })),
    await revisionAfter(add({ description: 'Rem tipis', needsPrice: true })),
  ]).toEqual([1, 1, 1]);
  expect(row()).toEqual(untouched);
  expect([
    await revisionAfter(change({ change: [{ id: line, qtyMilli: 2000 }] })),
    await revisionAfter(change({ remove: [line] })),
  ]).toEqual([2, 3]);
});

test('what the customer has decided about stays, and what comes later is asked for anew', async () => {
  const [agreed, open] = (await add(
    { description: 'Servis', unitPrice: 50_000 },
    { description: 'Cuci', unitPrice: 1 },
  )) as [string, string];
  addLineApproval(store, agreed, 'DECLINED');
  const refusal = '"Servis" sudah diputuskan pelanggan';
  const before = lines();
  for (const [changes, message] of [
    [
      { change: [{ id: agreed, qtyMilli: 2000 }] },
      `${refusal} — harga & jumlahnya tidak bisa diubah. Tambahkan sebagai item baru.`,
    ],
    [{ remove: [open, agreed] }, `${refusal} dan tidak bisa dihapus.`],
  ] as const) {
    await expect(change(changes)).rejects.toMatchObject({ code: 'INVALID', message });
  }
  expect(lines()).toEqual(before);
  await change({ change: [{ id: agreed, description: 'Servis besar' }] });
  await add({ description: 'Busi', unitPrice: 1 });
  await add({ description: 'Oli', unitPrice: 1 });
  expect(lines().map(({ description, batch_no }) => [description, batch_no])).toEqual([
    ['Servis besar', 0],
    ['Cuci', 0],
    ['Busi', 1],
    ['Oli', 1],
  ]);
});

test('another price for what was agreed asks the customer anew, and keeps who does the work', async () => {
  const staffUserId = addStaff(store, 'Budi', 'PETUGAS');
  const [id] = (await add({ description: 'Servis', unitPrice: 350_000, staffUserId })) as [string];
  addLineApproval(store, id, 'APPROVED');
  const estimate = async () => (await store.call.workshop.loadServiceOrder(order)).estimate;
  expect(await estimate()).toMatchObject({ blocker: null });
  await change({ change: [{ id, unitPrice: 35_000 }] });
  expect(await estimate()).toMatchObject({
    blocker: 'Masih ada 1 item yang menunggu keputusan pelanggan. Tandai setuju atau tolak dulu.',
    lines: [{ isDeclined: false, line: { unit_price: 35_000, staff_user_id: staffUserId } }],
  });
  // Otherwise agreed work would leave the order without a word.
  await expect(change({ remove: [id] })).rejects.toThrow('sudah diputuskan pelanggan dan tidak bisa dihapus');
  await store.call.workshop.recordLineDecisions(order, [{ lineId: id, decision: 'APPROVED' }], 'PHONE');
  expect(await estimate()).toMatchObject({ blocker: null });
});

test('a finding is done for nothing when somebody says so', async () => {
  const [id] = (await add({ description: 'Baut kendur', needsPrice: true })) as [string];
  await change({ change: [{ id, unitPrice: 0 }] });
  expect(lines()).toMatchObject([{ needs_price: 1 }]);
  await change({ change: [{ id, unitPrice: 0, needsPrice: false }] });
  expect(lines()).toMatchObject([{ needs_price: 0, unit_price: 0 }]);
});

test('a line that stays as it was is not judged again by what the catalogue says today', async () => {
  updateWhere(store.database, 'items', { min_qty_milli: 2000 }, "name = 'Tune up'", []);
  const id = addOrderLine(store, order, {
    variant_id: service,
    unit_price: 70_000,
    qty_milli: 500,
    description: 'Tune up',
  });
  store.database.execute("UPDATE item_variants SET deleted_at = '2026'");
  workAs(store, addStaff(store, 'Rina', 'CASHIER'));
  await change({
    change: [{ id, staffUserId: addStaff(store, 'Budi', 'PETUGAS') }],
    add: [lineInput({ description: 'Cuci' })],
  });
  expect(lines()[0]).toMatchObject({ qty_milli: 500, unit_price: 70_000 });
  await expect(change({ change: [{ id, qtyMilli: 1000 }] })).rejects.toMatchObject({
    message: 'Produk / jasa tidak ditemukan di katalog',
  });
  await expect(change({ change: [{ id, unitPrice: 1 }] })).rejects.toMatchObject({ code: 'FORBIDDEN' });
  await change({ remove: [id] });
});

test('prices come from the catalogue, and only some people may ask for others', async () => {
  const oil = addGoods(store, { name: 'Oli', sellPrice: 40_000 });
  const filter = addGoods(store, { name: 'Filter', sellPrice: 30_000 });
  const misc = catchAllVariantId(store.database, 'PART');
  const now = '2026-01-01';
  insertRow(store.database, 'service_package_parts', {
    id: 'p',
    package_variant_id: service,
    part_variant_id: filter,
    created_at: now,
    updated_at: now,
  });
  saveWorkshopSettings(store.context, { fixedPricePackages: [service] });
  workAs(store, addStaff(store, 'Rina', 'CASHIER'));
  await add(
    { variantId: service },
    { variantId: service, unitPrice: 45_000, packageVariantId: service, packageName: ' Paket ' },
    { variantId: oil, description: ' Oli mesin ' },
    { variantId: misc, description: 'Baut', unitPrice: 500 },
    { description: 'Las', needsPrice: true, unitPrice: 5_000 },
  );
  expect(lines().map(({ description, unit_price }) => [description, unit_price])).toEqual([
    ['Tune up', 75_000],
    ['Tune up', 45_000],
    ['Oli mesin', 40_000],
    ['Baut', 500],
    ['Las', 5_000],
  ]);
  expect(lines()).toMatchObject([{}, { package_name: 'Paket' }, {}, {}, { needs_price: 0 }]);
  const forbidden = {
    code: 'FORBIDDEN',
    message: 'Mengubah harga jasa/part memerlukan hak "Order servis: batalkan & atur"',
  };
  await expect(add({ variantId: service, unitPrice: 45_001, packageVariantId: service })).rejects.toMatchObject(
    forbidden,
  );
  await expect(add({ variantId: oil, unitPrice: 39_999 })).rejects.toMatchObject(forbidden);
});

test('each reason to refuse a change is told in its turn, and leaves the order as it is', async () => {
  const { database } = store;
  const target = addOutlet(store, 'Cimahi');
  const setOrder = (values: RowChange<'service_orders'>) =>
    updateWhere(database, 'service_orders', values, 'id = ?', [order]);
  const here = row().location_id;
  insertRow(database, 'service_order_transfers', {
    id: 't',
    order_id: order,
    from_location_id: String(here),
    to_location_id: target,
    reason: '',
    paid_state: '',
    sent_at: '',
    created_at: '',
    updated_at: '',
  });
  setOrder({ status: 'PICKED_UP', location_id: target });
  insertRow(database, 'outlet_services', {
    id: `${service}:${here}`,
    variant_id: service,
    location_id: String(here),
    available: false,
    created_at: '',
    updated_at: '',
  });
  const wanted = lineInput({ variantId: service, qtyMilli: 0, staffUserId: 'gone' });
  await expectRefusals(store, () => change({ add: [wanted] }), [
    [
      'IN_TRANSFER',
      'Order sedang dipindah ke Cimahi. Terima dulu di cabang tujuan atau batalkan pemindahan.',
      () => database.execute("UPDATE service_order_transfers SET status = 'RECEIVED'"),
    ],
    [
      'OTHER_BRANCH',
      'Order ini milik cabang Cimahi. Perubahan, pengambilan, dan pembayaran hanya bisa di cabang Cimahi.',
      () => setOrder({ location_id: here }),
    ],
    ['INVALID', 'Order yang sudah diambil atau dibatalkan tidak dapat diubah', () => setOrder({ status: 'RECEIVED' })],
    [
      'INVALID',
      'Jumlah harus lebih dari 0',
      () => {
        wanted.qtyMilli = 1;
      },
    ],
    [
      'NOT_FOUND',
      'Staf tidak ditemukan',
      () => {
        wanted.staffUserId = null;
      },
    ],
    [
      'INVALID',
      'Layanan Tune up tidak tersedia di cabang ini',
      () => {
        wanted.variantId = null;
      },
    ],
    [
      'INVALID',
      'Keterangan baris bebas wajib diisi',
      () => {
        wanted.description = 'Las';
      },
    ],
  ]);
  await change({ add: [wanted] });
  await expect(change({ change: [{ id: 'gone' }] })).rejects.toMatchObject({ code: 'NOT_FOUND' });
});

test('who has paid everything learns at the pickup what was added since', async () => {
  updateWhere(store.database, 'service_orders', { paid_full_at: '2026' }, 'id = ?', [order]);
  await add({ description: 'Las', unitPrice: 50_000 });
  expect(store.database.selectAll('SELECT note FROM service_order_events ORDER BY rowid')).toEqual([
    { note: 'Data order diperbarui' },
    { note: 'Berat / layanan berubah setelah lunas: kurang bayar Rp 50.000 (diselesaikan saat diambil)' },
  ]);
});
