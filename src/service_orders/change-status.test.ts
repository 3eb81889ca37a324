import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { type OrderStatus, orderStatusLabels } from '../core/order-statuses.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addGoods } from '../testing/test-products.ts';
import { storedData } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { nextStatuses } from './next-statuses.ts';
import { orderKinds } from './order-kinds.ts';
import { getServiceOrderRow } from './order-records.ts';
import { workshopDetails } from './workshop-details.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-08-31T03:00:00Z');
  store = openWorkshop();
});

const move = (orderId: string, status: OrderStatus, note?: string) =>
  store.call.serviceOrders.changeServiceOrderStatus(orderId, status, note);
const history = (orderId: string) =>
  store.database.selectAll('SELECT status, note, channel FROM service_order_events WHERE order_id = ? ORDER BY rowid', [
    orderId,
  ]);

test('each kind of order goes its own way, and cannot be moved by hand where money moves', () => {
  const ways = (kind: string) =>
    Object.keys(orderStatusLabels).flatMap((status) => {
      const next = nextStatuses(status, kind);
      return next.length > 0 ? [`${status} > ${next.join(' ')}`] : [];
    });
  const usual = [
    'RECEIVED > IN_PROGRESS',
    'APPROVED > IN_PROGRESS',
    'IN_PROGRESS > WAITING_PARTS READY',
    'WAITING_PARTS > IN_PROGRESS READY',
    'READY > IN_PROGRESS',
  ];
  expect(Object.fromEntries(Object.keys(orderKinds).map((kind) => [kind, ways(kind)]))).toEqual({
    LAUNDRY: usual,
    CARWASH: usual,
    WARRANTY: usual,
    WORKSHOP: ['RECEIVED > ESTIMATE', 'ESTIMATE > APPROVED', ...usual.slice(1)],
    MITRA: [
      'RECEIVED > ESTIMATE IN_PROGRESS',
      'ESTIMATE > APPROVED',
      usual[1],
      'IN_PROGRESS > WAITING_PARTS READY ESTIMATE',
      ...usual.slice(3),
    ],
  });
});

test('a refused step says why and changes nothing', async () => {
  const order = addOrder(store, { status: 'ESTIMATE' });
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  const before = storedData(store);
  for (const [status, code, message] of [
    ['PICKED_UP', 'INVALID', 'Pengambilan dilakukan lewat pembayaran (checkout) order'],
    ['CANCELLED', 'INVALID', 'Gunakan tombol Batalkan untuk membatalkan order'],
    ['READY', 'INVALID_TRANSITION', 'Status tidak dapat diubah dari Estimasi ke Siap Diambil'],
    [
      'APPROVED',
      'FORBIDDEN',
      'Menyetujui estimasi atas nama pelanggan memerlukan hak "Melakukan transaksi kasir" (peran Mekanik tidak memegang uang)',
    ],
  ] as const) {
    await expect(move(order, status)).rejects.toMatchObject({ code, message });
  }
  expect(storedData(store)).toEqual(before);
});

test('work that begins without its parts waits for those that were ordered, and warns of those that others need', async () => {
  const order = addOrder(store, { status: 'APPROVED' });
  const oil = addGoods(store, { name: 'Oli', initialStockMilli: 5000 });
  addOrderLine(store, order, { variant_id: oil, qty_milli: 1500, description: 'Oli mesin' });
  addOrderLine(store, order, { variant_id: oil, qty_milli: 500, description: 'Oli lagi' });
  const special = addOrderLine(store, order, {
    variant_id: addGoods(store, { name: 'Kampas' }),
    special_order: true,
    description: 'Kampas',
  });
  const elsewhere = (change: RowChange<'service_orders'>, qty_milli: number) =>
    addOrderLine(store, addOrder(store, change), { variant_id: oil, qty_milli });
  elsewhere({ status: 'READY', location_id: null }, 4000);
  elsewhere({ status: 'PICKED_UP' }, 50_000);
  addLineApproval(store, elsewhere({}, 60_000), 'DECLINED');

  expect(await move(order, 'IN_PROGRESS')).toEqual({ status: 'WAITING_PARTS', notice: null, warnings: [] });
  addLineApproval(store, special, 'DECLINED');
  const warning = 'Oli mesin: dipakai 2, tersedia 1 (stok 5, 4 sudah dialokasikan ke order lain)';
  expect(await move(order, 'IN_PROGRESS', ' Mulai ')).toEqual({
    status: 'IN_PROGRESS',
    notice: null,
    warnings: [warning],
  });
  expect(history(order)).toEqual([
    { status: 'WAITING_PARTS', note: 'Menunggu part pesanan: Kampas', channel: null },
    { status: 'IN_PROGRESS', note: 'Mulai', channel: null },
    { status: null, note: `Peringatan stok part: ${warning}`, channel: null },
  ]);
});

test('parts that came for an order aren’t short, whether or not their delivery is booked, but its others may be', async () => {
  const order = addOrder(store, { status: 'APPROVED' });
  const bearing = addGoods(store, { name: 'Bearing' });
  const at = '2026-03-10';
  const came = (change: RowChange<'service_order_lines'> = {}) =>
    addOrderLine(store, order, {
      variant_id: bearing,
      description: 'Bearing',
      special_order: 1,
      part_arrived_at: at,
      ...change,
    });
  const warnings = async () => {
    const outcome = await move(order, 'IN_PROGRESS');
    updateWhere(store.database, 'service_orders', { status: 'APPROVED' }, 'id = ?', [order]);
    return outcome.warnings;
  };
  came();
  came({ part_receipt_id: 'receipt' });
  expect(await warnings()).toEqual([]);
  addOrderLine(store, order, { variant_id: bearing, description: 'Bearing' });
  expect(await warnings()).toEqual(['Bearing: dipakai 2, tersedia 0 (stok 0)']);
  // To others it is taken.
  const other = addOrder(store, { status: 'APPROVED' });
  addOrderLine(store, other, { variant_id: bearing, description: 'Bearing' });
  expect((await move(other, 'IN_PROGRESS')).warnings).toEqual([
    'Bearing: dipakai 1, tersedia 0 (stok 0, 3 sudah dialokasikan ke order lain)',
  ]);
});

test('when the vehicle is ready, its owner is told, and reminded when it should come again', async () => {
  const { database } = store;
  syncAs(store, 'H1');
  writeSetting(database, 'serviceOrders.track', { baseUrl: 'https://bengkel.test//' });
  const customer_id = addCustomer(store, 'Siti', { phone: '0812-3456-7890' });
  insertRow(database, 'vehicles', {
    id: 'vehicle',
    plate_key: 'B1234XYZ',
    plate: 'B 1234 XYZ',
    created_at: '',
    updated_at: '',
  });
  const details = { vehicleId: 'vehicle', odometer: 12_000, nextService: { advice: 'Cek rantai' } };
  const order = addOrder(store, { customer_id, status: 'IN_PROGRESS', details, track_code: 'kode' });
  addOrderLine(store, order);
  const text = [
    'Halo Siti,',
    'Kendaraan Anda *B 1234 XYZ* (nomor order *WO-1*) sudah selesai diservis dan SIAP DIAMBIL di Bengkel Maju.',
    'Total: Rp50.000',
    'Cek status kendaraan: https://bengkel.test/c/kode',
    'Terima kasih.',
  ].join('\n');
  expect((await move(order, 'READY')).notice).toEqual({ text, phone: '0812-3456-7890', queued: false });
  const ready = getServiceOrderRow(database, order);
  expect(ready).toMatchObject({ status: 'READY', ready_at: '2026-08-31T03:00:00.000Z' });
  expect(workshopDetails(ready).nextService).toEqual({ date: '2026-10-31', km: 14_000, advice: 'Cek rantai' });
  expect(database.selectOne('SELECT * FROM vehicles')).toMatchObject({
    next_service_date: '2026-10-31',
    next_service_km: 14_000,
    service_advice: 'Cek rantai',
    service_advice_order_id: order,
    version: 2,
  });

  // Done again after a complaint: what the mechanic said the first time stays, and the store's own number tells.
  writeSetting(database, 'whatsapp.relay', { enabled: true });
  updateWhere(database, 'customers', { phone: '0812-3456-7890' }, 'id = ?', [customer_id]);
  await move(order, 'IN_PROGRESS');
  vi.setSystemTime('2026-09-30T03:00:00Z');
  expect((await move(order, 'READY')).notice?.queued).toBe(true);
  expect(workshopDetails(getServiceOrderRow(database, order)).nextService?.date).toBe('2026-10-31');
  expect(database.selectAll('SELECT "to", body, ref_id FROM outgoing_messages')).toEqual([
    { to: '6281234567890', body: text, ref_id: order },
  ]);
  expect(history(order).slice(1, 2)).toEqual([
    { status: 'READY', note: 'Notifikasi pengambilan disiapkan ke 0812-3456-7890', channel: 'WHATSAPP' },
  ]);
});
