import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { getServiceOrderRow } from '../service_orders/order-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { intake } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { storedData } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-10T03:00:00Z');
  store = openWorkshop();
});

const details = (order: string) => workshopDetails(getServiceOrderRow(store.database, order));
const lastEvent = () =>
  store.database.selectOne('SELECT status, channel, note FROM service_order_events ORDER BY rowid DESC');

test('a lift holds one vehicle of its outlet until the work is done', async () => {
  const [first, second] = [addOrder(store), addOrder(store)];
  const elsewhere = addOrder(store, { location_id: addOutlet(store, 'Cimahi'), details: { bay: 'Lift 2' } });
  const put = (order: string, bay: string | null) => store.call.workshop.setOrderBay(order, bay);
  await put(first, ' Lift 1 ');
  await put(first, 'Lift 1');
  await expect(put(second, 'Lift 1')).rejects.toThrow('Lift 1 sedang dipakai WO-1');
  const { postVehicleIntake } = store.call.workshop;
  await expect(postVehicleIntake(intake({ bay: 'Lift 1' }))).rejects.toMatchObject({ field: 'bay' });
  await put(second, 'Lift 2');
  await put(second, null);
  updateWhere(store.database, 'service_orders', { status: 'READY' }, 'id = ?', [first]);
  await put(second, 'Lift 1');
  expect([first, second, elsewhere].map((order) => details(order).bay)).toEqual(['Lift 1', 'Lift 1', 'Lift 2']);
  await store.call.serviceOrders.changeServiceOrderStatus(first, 'IN_PROGRESS');
  expect([first, second].map((order) => details(order).bay)).toEqual([null, 'Lift 1']);
  await expect(put(addOrder(store, { kind: 'WARRANTY' }), null)).rejects.toThrow('Hanya untuk order bengkel');
});

test('a mechanic who lacks parts says which', async () => {
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  await expect(store.call.workshop.requestPartsForOrder(order, ' ab ')).rejects.toThrow('Tulis part yang dibutuhkan');
  await store.call.workshop.requestPartsForOrder(order, ' Busi ');
  expect(lastEvent()).toEqual({ status: 'WAITING_PARTS', channel: null, note: 'Minta part: Busi' });
});

test.each([
  { kind: 'WORKSHOP', added: ['Kampas rem', 'Baut'] },
  { kind: 'WARRANTY', added: [] },
])(
  'what a mechanic asks for is fitted and billed, once, and costs nothing on a claim: $kind',
  async ({ kind, added }) => {
    const { workshop, serviceOrders } = store.call;
    const order = addOrder(store, { kind, status: 'IN_PROGRESS' });
    addOrderLine(store, order, { description: 'Busi Iridium', unit_price: 0 });
    const declined = addOrderLine(store, order, { description: 'Kampas rem' });
    addLineApproval(store, declined, 'DECLINED');
    for (const parts of ['busi iridium\nKampas rem\n\nBaut ', 'baut']) {
      await workshop.requestPartsForOrder(order, parts);
      await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
    }
    const { estimate } = await workshop.loadServiceOrder(order);
    const findings = estimate.lines.filter(({ decision }) => decision?.text === 'Perlu harga');
    expect(findings.map(({ line }) => line.description)).toEqual(added);
    await serviceOrders.changeServiceOrderStatus(order, 'READY');
    const pickedUp = serviceOrders.pickUpOrder(order, pickup(0));
    if (added.length > 0) await expect(pickedUp).rejects.toMatchObject({ code: 'DECISION_PENDING' });
    else await pickedUp;
  },
);

test('the next service is noted on the order, and on the vehicle once the work is done', async () => {
  insertRow(store.database, 'vehicles', { id: 'v', plate_key: 'B1', plate: 'B 1', created_at: '', updated_at: '' });
  const order = addOrder(store, { details: { vehicleId: 'v' } });
  const save = (change: object) =>
    store.call.workshop.saveNextService(order, { date: '2026-06-01', km: null, advice: null, ...change });
  const vehicle = () =>
    store.database.selectOne('SELECT next_service_date AS date, service_advice AS advice FROM vehicles');
  for (const [change, message] of [
    [{ date: '1-6-2026' }, 'Tanggal servis berikutnya tidak valid'],
    [{ km: 10_000_000 }, 'KM servis berikutnya tidak valid'],
    [{ advice: 'x'.repeat(501) }, 'Saran servis maksimal 500 karakter'],
  ] as const) {
    await expect(save(change)).rejects.toThrow(message);
  }
  await save({ km: 12_500, advice: ' Ganti rem ' });
  expect(lastEvent()).toMatchObject({ note: 'Servis berikutnya: 12.500 km atau 01/06/2026 · Saran: Ganti rem' });
  expect(vehicle()).toEqual({ date: null, advice: null });
  updateWhere(store.database, 'service_orders', { status: 'READY' }, 'id = ?', [order]);
  await save({ advice: 'Rem' });
  expect(vehicle()).toEqual({ date: '2026-06-01', advice: 'Rem' });
  await save({ date: null });
  expect(lastEvent()).toMatchObject({ note: 'Servis berikutnya: -' });
  // Nobody wants to be reminded, and what was advised is done.
  expect(vehicle()).toEqual({ date: null, advice: null });
});

test('what the mechanic advised stays open until somebody has read it', async () => {
  const { workshop, serviceOrders } = store.call;
  const vehicleId = addVehicle(store, { odometer: 12_000 }, { service_advice: 'Ganti kampas rem' });
  const visit = async () => {
    const order = addOrder(store, { status: 'IN_PROGRESS', details: { vehicleId } });
    const { road } = await workshop.loadServiceOrder(order);
    return { order, openAdvice: road.openAdvice, start: road.nextService };
  };
  const finish = (order: string) => serviceOrders.changeServiceOrderStatus(order, 'READY');

  const unread = await visit();
  expect(unread).toMatchObject({ openAdvice: 'Ganti kampas rem', start: { advice: 'Ganti kampas rem' } });
  await finish(unread.order);
  const read = await visit();
  expect(read.openAdvice).toBe('Ganti kampas rem');
  const next = { date: null, km: 12_000, advice: '' };
  await expect(workshop.saveNextService(read.order, next)).rejects.toMatchObject({
    field: 'km',
    message: 'KM servis berikutnya harus di atas 12.000 km',
  });
  await workshop.saveNextService(read.order, { ...next, km: null });
  await finish(read.order);
  expect((await workshop.loadServiceOrder(read.order)).road.nextService).toMatchObject({ date: null, km: null });
  expect(await visit()).toMatchObject({ openAdvice: null, start: { advice: null } });
});

test('photos can be spared also when the vehicle is gone', async () => {
  const order = addOrder(store, { status: 'PICKED_UP' });
  const keep = (isKept: boolean) => store.call.workshop.setKeepPhotos(order, isKept);
  await keep(true);
  const before = storedData(store);
  await keep(true);
  expect(storedData(store)).toEqual(before);
  expect([details(order).keepPhotos, lastEvent()]).toEqual([
    true,
    { status: null, channel: null, note: 'Foto order disimpan (tidak dihapus otomatis)' },
  ]);
});

test('customers are reminded of what stands ready, and told where to follow the rest', async () => {
  const customer_id = addCustomer(store, 'Siti', { phone: '0812-3456' });
  const order = addOrder(store, { customer_id, track_code: 'abc', details: { plate: '' } });
  const remind = (id: string) => store.call.serviceOrders.sendPickupNotice(id);
  await expect(remind(order)).rejects.toThrow('Notifikasi pengambilan hanya untuk order yang siap diambil');
  await expect(remind(addOrder(store, { status: 'READY' }))).rejects.toThrow('Pelanggan belum memiliki nomor HP');
  const { prepareTrackLinkMessage } = store.call.serviceOrders;
  await expect(prepareTrackLinkMessage(order)).rejects.toThrow('Alamat web toko belum diketahui');
  syncAs(store, 'H1');
  expect(await prepareTrackLinkMessage(order)).toEqual({
    text: [
      'Halo Siti,',
      'Servis Anda dengan nomor order *WO-1* sudah kami terima di Bengkel Maju.',
      'Cek status servis, foto & estimasi di sini: https://server.test/c/abc',
      'Terima kasih.',
    ].join('\n'),
    phone: '0812-3456',
  });
  expect(lastEvent()).toEqual({ status: null, channel: 'WHATSAPP', note: 'Tautan lacak dikirim ke 0812-3456' });
  updateWhere(store.database, 'service_orders', { status: 'READY' }, 'id = ?', [order]);
  expect(await remind(order)).toMatchObject({ phone: '0812-3456', queued: false });
  expect(lastEvent()).toMatchObject({ note: 'Notifikasi pengambilan dikirim ulang ke 0812-3456' });
  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  expect(await remind(order)).toMatchObject({ queued: true });
  expect(lastEvent()).toMatchObject({ note: 'Pengingat pengambilan dikirim otomatis (WhatsApp) ke 0812-3456' });
});
