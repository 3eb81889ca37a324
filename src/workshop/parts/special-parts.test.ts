import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../../core/database/rows.ts';
import { currentLocationId } from '../../core/location.ts';
import { nowIso } from '../../core/time.ts';
import { inWorkMilli, takenMilli } from '../../inventory/shelf-stock.ts';
import { goodsOnVehicles } from '../../service_orders/goods-on-vehicles.ts';
import { getServiceOrderRow, serviceOrderLines } from '../../service_orders/order-records.ts';
import { saveWorkshopSettings, workshopSettings } from '../../store/workshop-settings.ts';
import { SyncedDevices } from '../../testing/synced-devices.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { lineInput } from '../../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, finishNewWork, pickup } from '../../testing/test-orders.ts';
import { addGoods, addService } from '../../testing/test-products.ts';
import { addSupplier, delivery } from '../../testing/test-purchases.ts';
import { expectRefusals, type TestSale, takeBack } from '../../testing/test-sales.ts';
import { addOutlet, addStaff, roleIdOf, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { partDepositAmount } from './part-deposit.ts';

let store: TestStore;
let order: string;
let pads: string;
let line: string;
beforeEach(() => {
  vi.setSystemTime('2026-03-10T03:00:00Z');
  store = openWorkshop();
  order = addOrder(store, { status: 'IN_PROGRESS', customer_id: addCustomer(store, 'Siti', { phone: '0812345678' }) });
  pads = addGoods(store, { name: 'Kampas rem' });
  line = addOrderLine(store, order, { description: 'Kampas rem', variant_id: pads });
});

const nowhere = { supplierId: null, eta: null };
const notes = () =>
  store.database
    .selectAll<{ note: string }>('SELECT note FROM service_order_events ORDER BY rowid')
    .map(({ note }) => note);

test('an ordered part stops the work, is asked of its supplier, and is told of when it comes', async () => {
  const supplierId = addSupplier(store, { name: 'Sinar', phone: '0811' });
  expect(await store.call.workshop.orderSpecialPart(order, line, { supplierId, eta: '2026-03-12' })).toBe(
    'WAITING_PARTS',
  );
  const declined = addOrderLine(store, order, { description: 'Busi', special_order: 1, supplier_id: supplierId });
  addLineApproval(store, declined, 'DECLINED');
  expect(await store.call.workshop.waitingSpecialOrderLines()).toMatchObject([
    { orderNumber: 'WO-1', description: 'Kampas rem', plate: 'B 1234 XYZ', supplierName: 'Sinar', eta: '2026-03-12' },
  ]);
  expect(await store.call.workshop.supplierOrderMessage(supplierId)).toEqual({
    text: [
      'Halo Sinar,',
      'Kami dari Bengkel Maju ingin memesan:',
      '- Kampas rem × 1 (untuk WO-1)',
      'Mohon info harga & kapan bisa dikirim. Terima kasih.',
      'Baris yang sudah ada di pesan kami sebelumnya tidak perlu dikirim lagi.',
    ].join('\n'),
    phone: '0811',
  });
  expect(await store.call.workshop.markSpecialPartArrived(order, line)).toEqual({
    text: [
      'Halo Siti,',
      'Part untuk kendaraan *B 1234 XYZ* (nomor order *WO-1*) sudah datang di Bengkel Maju: Kampas rem.',
      'Kendaraan segera kami kerjakan. Terima kasih.',
    ].join('\n'),
    phone: '0812345678',
  });
  expect(getServiceOrderRow(store.database, order).status).toBe('WAITING_PARTS');
  expect(notes()).toEqual([
    'Part dipesan: Kampas rem ke Sinar (perkiraan datang 12/03/2026)',
    'Menunggu part pesanan: Kampas rem',
    'Part sudah datang: Kampas rem',
  ]);
  await expect(store.call.workshop.markSpecialPartArrived(order, line)).rejects.toThrow(
    'Part ini sudah ditandai datang',
  );
  // Ordered once more, it is waited for again.
  await store.call.workshop.orderSpecialPart(order, line, nowhere);
  expect(await store.call.workshop.waitingSpecialOrderLines()).toMatchObject([{ supplierId: null, eta: null }]);
  await expect(store.call.workshop.supplierOrderMessage(supplierId)).rejects.toThrow(
    'Belum ada part yang dipesan ke Sinar',
  );
});

test('an order tells what it still waits for, until that is here or wanted no more', async () => {
  const { workshop, serviceOrders } = store.call;
  const missing = async () => (await workshop.missingParts(order)).map(({ name }) => name);
  await workshop.requestPartsForOrder(order, 'Kabel gas Beat');
  expect(await missing()).toEqual(['Kabel gas Beat']);
  // Who has to buy it reads so on the board, and among the parts that are on their way.
  expect((await workshop.loadWorkshopBoard()).waitingForParts).toMatchObject([{ requestedParts: 'Kabel gas Beat' }]);
  expect(await workshop.waitingSpecialOrderLines()).toMatchObject([
    { orderId: order, description: 'Kabel gas Beat', plate: 'B 1234 XYZ' },
  ]);
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await workshop.orderSpecialPart(order, line, nowhere);
  const declined = addOrderLine(store, order, { description: 'Busi', special_order: 1 });
  addLineApproval(store, declined, 'DECLINED');
  expect(await missing()).toEqual(['Kampas rem']);
  await workshop.markSpecialPartArrived(order, line);
  expect(await missing()).toEqual([]);
});

test('a promise that an ordered part breaks is named as long as the work isn’t done', async () => {
  const partAfterPromise = async () => (await store.call.workshop.loadServiceOrder(order)).partAfterPromise;
  updateWhere(store.database, 'service_orders', { promised_at: '2026-03-12T10:00:00.000Z' }, 'id = ?', [order]);
  const comesOn = (eta: string) => store.call.workshop.orderSpecialPart(order, line, { supplierId: null, eta });
  await comesOn('2026-03-12');
  expect(await partAfterPromise()).toBeNull();
  await comesOn('2026-03-13');
  expect(await partAfterPromise()).toBe('2026-03-13');
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(await partAfterPromise()).toBeNull();
});

test('what a mechanic asked for is listed until as many parts were ordered since', async () => {
  const { workshop, serviceOrders } = store.call;
  const missing = async () => (await workshop.missingParts(order)).map(({ name }) => name);
  await workshop.requestPartsForOrder(order, 'Kanvas rem\nKabel gas');
  await workshop.orderSpecialPart(order, line, nowhere);
  // It may be either of them, under its name in the catalogue.
  expect(await missing()).toEqual(['Kampas rem', 'Kanvas rem\nKabel gas']);
  const cable = addOrderLine(store, order, { description: 'Kabel gas Beat', variant_id: pads });
  await workshop.orderSpecialPart(order, cable, nowhere);
  expect(await missing()).toEqual(['Kampas rem', 'Kabel gas Beat']);

  for (const part of [line, cable]) await workshop.markSpecialPartArrived(order, part);
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await workshop.requestPartsForOrder(order, 'Busi');
  expect(await missing()).toEqual(['Busi']);
});

test('a part that was ordered before isn’t ordered again by one whose name begins like its own', async () => {
  const { workshop, serviceOrders } = store.call;
  updateWhere(store.database, 'service_orders', { kind: 'WARRANTY' }, 'id = ?', [order]);
  const front = addOrderLine(store, order, { description: 'Kampas rem depan', variant_id: pads });
  await workshop.orderSpecialPart(order, line, nowhere);
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await workshop.requestPartsForOrder(order, 'Kampas depan\nBaut');
  const asked = async () => (await workshop.missingParts(order)).find(({ lineId }) => lineId === null)?.name;
  await workshop.orderSpecialPart(order, front, { supplierId: addSupplier(store), eta: '2026-03-12' });
  expect(await asked()).toBe('Kampas depan\nBaut');
  await workshop.orderSpecialPart(
    order,
    addOrderLine(store, order, { description: 'Baut', variant_id: pads }),
    nowhere,
  );
  expect(await asked()).toBeUndefined();
});

test.each<{ asked: string; ordered: string[]; isListed: boolean }>([
  { asked: 'Kampas rem belakang', ordered: ['Kampas rem depan'], isListed: true },
  { asked: 'depan KAMPAS', ordered: ['Kampas rem depan'], isListed: false },
  { asked: 'Kampas rem\nKabel gas', ordered: ['Kampas rem depan', 'Kampas rem belakang'], isListed: true },
  { asked: 'busi, oli', ordered: ['Busi NGK'], isListed: true },
  { asked: 'busi, oli', ordered: ['Busi NGK', 'Oli mesin'], isListed: false },
])('once $ordered of the order are on their way, "$asked" is still to be bought: $isListed', async (given) => {
  const { asked, ordered, isListed } = given;
  const lines = ordered.map((description) => addOrderLine(store, order, { description, variant_id: pads }));
  vi.setSystemTime('2026-03-10T04:00:00Z');
  await store.call.workshop.requestPartsForOrder(order, asked);
  for (const id of lines) await store.call.workshop.orderSpecialPart(order, id, nowhere);
  expect((await store.call.workshop.missingParts(order)).some(({ name }) => name === asked)).toBe(isListed);
});

test('what was found with another part isn’t bought once that one is ordered', async () => {
  const { workshop } = store.call;
  await workshop.recordFinding(order, 'Ganti oli dan busi');
  const { lines } = (await workshop.loadServiceOrder(order)).estimate;
  const oil = String(lines.find((row) => row.line.needs_price === 1)?.line.id);
  await workshop.priceFinding(order, oil, [lineInput({ variantId: pads, description: 'Oli mesin' })]);
  vi.setSystemTime('2026-03-10T04:00:00Z');
  await workshop.requestPartsForOrder(order, 'busi');
  await workshop.orderSpecialPart(order, oil, nowhere);
  expect((await workshop.missingParts(order)).map(({ name }) => name)).toEqual(['Oli mesin', 'busi']);
});

test('what was asked for by another name isn’t bought twice once the double is off the order', async () => {
  const { workshop, serviceOrders } = store.call;
  vi.setSystemTime('2026-03-10T04:00:00Z');
  await workshop.requestPartsForOrder(order, 'Kanvas rem 2 pcs');
  await workshop.orderSpecialPart(order, line, nowhere);
  const missing = async () => (await workshop.missingParts(order)).map(({ name }) => name);
  expect(await missing()).toEqual(['Kampas rem', 'Kanvas rem 2 pcs']);
  const double = serviceOrderLines(store.database, order).find(({ needs_price }) => needs_price === 1);
  await serviceOrders.changeOrderLines(order, { remove: [String(double?.id)] });
  expect(await missing()).toEqual(['Kampas rem']);
});

test.each(['found before', 'only asked for'])(
  'a part that was %s is ordered as the catalogue calls it',
  async (how) => {
    const { workshop } = store.call;
    if (how === 'found before') await workshop.recordFinding(order, 'Rem blong');
    vi.setSystemTime('2026-03-10T04:00:00Z');
    await workshop.requestPartsForOrder(order, 'Rem blong');
    // The clock has gone on since the request wrote down its finding.
    store.database.execute("UPDATE service_order_events SET at = '2026-03-10T04:00:00.005Z' WHERE status IS NOT NULL");
    vi.setSystemTime('2026-03-10T05:00:00Z');
    const { lines } = (await workshop.loadServiceOrder(order)).estimate;
    const finding = String(lines.find((row) => row.line.description === 'Rem blong')?.line.id);
    await workshop.priceFinding(order, finding, [lineInput({ variantId: pads, description: 'Master rem' })]);
    await workshop.orderSpecialPart(order, finding, nowhere);
    expect((await workshop.missingParts(order)).map(({ name }) => name)).toEqual(['Master rem']);
  },
);

test('what the mechanic of a claim asks for is listed, though a part that was ordered before is still to come', async () => {
  const { workshop, serviceOrders } = store.call;
  updateWhere(store.database, 'service_orders', { kind: 'WARRANTY' }, 'id = ?', [order]);
  await workshop.orderSpecialPart(order, line, nowhere);
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await workshop.requestPartsForOrder(order, 'Baut');
  expect((await workshop.missingParts(order)).map(({ name }) => name)).toEqual(['Kampas rem', 'Baut']);
});

test('who has paid for a part that is still to come has it in writing, and is told when it is here', async () => {
  const { workshop, serviceOrders } = store.call;
  const mirror = addGoods(store, { name: 'Spion', sellPrice: 60_000 });
  updateWhere(store.database, 'service_orders', { status: 'READY' }, 'id = ?', [order]);
  const add = [lineInput({ variantId: mirror }), lineInput({ variantId: pads, unitPrice: 1000 })];
  const [mirrorLine, padLine] = (await serviceOrders.changeOrderLines(order, { add })) as [string, string];
  await workshop.orderSpecialPart(order, mirrorLine, nowhere);
  await workshop.orderSpecialPart(order, padLine, nowhere);
  await workshop.markPartsFitted(order, [padLine]);
  expect(await workshop.missingParts(order)).toEqual([{ name: 'Spion', lineId: mirrorLine }]);
  // Nobody can do anything about it now, so a yes to it sends no vehicle back to work.
  const { lines } = (await workshop.loadServiceOrder(order)).estimate;
  expect(lines.find(({ line: { id } }) => id === mirrorLine)?.isUndone).toBe(false);

  // What was fetched with earlier versions was often fitted without anybody saying that it came.
  const earlier = addOrder(store, { status: 'PICKED_UP' });
  addOrderLine(store, earlier, { variant_id: mirror, special_order: 1 });
  await finishNewWork(store, order);
  const { sale } = await serviceOrders.pickUpOrder(order, pickup(111_000));
  const saleReceipt = await store.call.sales.loadSaleReceipt(String(sale?.saleId));
  expect(saleReceipt.text).toContain('Part menyusul: Spion');
  const serviceReceipt = async () => (await workshop.loadServiceReceipt(order)).text;
  expect(await serviceReceipt()).toMatch(/Spion\n.*\n +Part menyusul, belum datang\n/);
  const waiting = () => workshop.waitingSpecialOrderLines();
  expect(await waiting()).toMatchObject([{ id: mirrorLine, description: 'Spion', isFetched: true }]);
  const { estimate } = await workshop.loadServiceOrder(order);
  expect(estimate.lines.map(({ actions }) => actions)).toEqual([[], ['arrived'], []]);
  const { text } = await workshop.markSpecialPartArrived(order, mirrorLine);
  expect(text).toContain('Silakan datang');
  expect(await waiting()).toEqual([]);
  expect(await serviceReceipt()).not.toContain('menyusul');
  await expect(workshop.markSpecialPartArrived(order, mirrorLine)).rejects.toThrow();
});

test.each(['refused', 'got the money back for'])('nobody is called for a part that they %s', async (how) => {
  const { workshop, serviceOrders } = store.call;
  updateWhere(store.database, 'service_order_lines', { special_order: 1 }, 'id = ?', [line]);
  const isRefused = how === 'refused';
  if (isRefused) addLineApproval(store, line, 'DECLINED');
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  const { sale } = await serviceOrders.pickUpOrder(order, pickup(isRefused ? 0 : 50_000));
  const itemIds = store.database.selectAll<{ id: string }>('SELECT id FROM sale_items').map(({ id }) => id);
  if (sale) await takeBack(store, { ...sale, itemIds } as TestSale, { 0: 1000 });
  expect((await workshop.loadServiceReceipt(order)).text).not.toContain('menyusul');
  expect((await workshop.loadServiceOrder(order)).estimate.lines[0]?.actions).toEqual([]);
  await expect(workshop.markSpecialPartArrived(order, line)).rejects.toThrow();
});

type Gone = { sale: TestSale; lineId: string };

test.each<[string, (gone: Gone) => unknown]>([
  ['somebody told them', () => store.call.serviceOrders.noteCustomerTold(order)],
  ['they were written to', ({ lineId }) => store.call.workshop.queuePartArrivedNotice(order, lineId)],
  ['they got their money back', ({ sale }) => takeBack(store, sale, { 1: 1000 })],
  [
    'the payment was voided and made again',
    async ({ sale }) => {
      await store.call.sales.voidSale(sale.saleId, 'Salah input');
      await finishNewWork(store, order);
      await store.call.serviceOrders.pickUpOrder(order, pickup(110_000));
    },
  ],
])('who has gone without a part that they paid for is named at home once it comes, until %s', async (_, end) => {
  const { workshop, serviceOrders, purchasing, cash } = store.call;
  const owner = store.context.session.userId;
  const battery = addGoods(store, { name: 'Aki', sellPrice: 60_000 });
  updateWhere(store.database, 'service_orders', { status: 'READY' }, 'id = ?', [order]);
  const add = [lineInput({ variantId: battery })];
  const [lineId] = (await serviceOrders.changeOrderLines(order, { add })) as [string];
  await workshop.orderSpecialPart(order, lineId, nowhere);
  await cash.openShift(0);
  const { sale } = await serviceOrders.pickUpOrder(order, pickup(110_000));
  // Her record was merged into a newer one since.
  const merged_into = addCustomer(store, 'Siti', { phone: '0899999999' });
  updateWhere(store.database, 'customers', { merged_into }, "phone = '0812345678'", []);
  const arrived = async () => (await workshop.loadWorkshopHome()).arrivedParts;
  expect(await arrived()).toEqual([]);

  const supplier = addSupplier(store);
  workAs(store, addStaff(store, 'Gun', 'GUDANG'));
  const goods = delivery(store, supplier, [{ variantId: battery }], { paymentType: 'CREDIT', accountId: null });
  await purchasing.postGoodsReceipt(goods);
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect([await arrived(), (await workshop.loadServiceOrder(order)).untoldArrival]).toEqual([[], null]);
  workAs(store, owner);
  expect(await arrived()).toEqual([{ id: order, number: 'WO-1', plate: 'B 1234 XYZ', isFetched: true }]);
  const { untoldArrival } = await workshop.loadServiceOrder(order);
  expect(untoldArrival).toMatchObject({ parts: ['Aki'], phone: '0899999999', text: expect.stringContaining('Aki') });

  const items = store.database.selectAll<{ id: string }>('SELECT id FROM sale_items ORDER BY rowid');
  await end({ sale: { ...sale, itemIds: items.map(({ id }) => id) } as TestSale, lineId });
  expect([await arrived(), (await workshop.loadServiceOrder(order)).untoldArrival]).toEqual([[], null]);
});

test.each<[string, (fetched: string, part: string) => unknown]>([
  ['by hand', (fetched, part) => store.call.workshop.markSpecialPartArrived(fetched, part)],
  [
    'by a delivery',
    () => store.call.purchasing.postGoodsReceipt(delivery(store, addSupplier(store), [{ variantId: pads }])),
  ],
])('the warranty of a part that comes %s after the pickup begins then', async (_, arrive) => {
  const fetched = addOrder(store, { status: 'PICKED_UP', picked_up_at: '2026-02-28T18:00:00Z' });
  const owed = { variant_id: pads, special_order: 1, part_owed: 1, warranty_until_date: '2026-03-31' };
  const part = addOrderLine(store, fetched, owed);
  await arrive(fetched, part);
  const until = store.database.selectAll('SELECT warranty_until_date AS until FROM service_order_lines WHERE id = ?', [
    part,
  ]);
  expect(until).toEqual([{ until: '2026-04-09' }]);
});

test('a part that is here stays here, whoever was still choosing its supplier on another phone', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const office = await devices.join();
  const { database } = counter.store;
  const supplierId = addSupplier(counter.store);
  const vehicle = addOrder(counter.store, { status: 'IN_PROGRESS' });
  const wanted = { variant_id: addGoods(counter.store, { name: 'Aki' }), special_order: 1 };
  const [battery, spare] = [addOrderLine(counter.store, vehicle, wanted), addOrderLine(counter.store, vehicle, wanted)];
  await devices.meet();
  office.isOnline = false;
  for (const id of [battery, spare]) {
    await devices.on(counter, ({ call }) => call.workshop.markSpecialPartArrived(vehicle, id));
  }
  const order = (id: string) =>
    devices.on(office, ({ call }) => call.workshop.orderSpecialPart(vehicle, id, { supplierId, eta: null }));
  expect(await order(battery)).toBe('WAITING_PARTS');
  await devices.meet();
  expect(await order(spare)).toBeNull();
  await devices.meet();
  const parts = database.selectAll(
    'SELECT supplier_id, part_arrived_at IS NOT NULL AS isHere FROM service_order_lines ORDER BY id = ?',
    [spare],
  );
  expect(parts).toEqual([
    { supplier_id: supplierId, isHere: true },
    { supplier_id: null, isHere: true },
  ]);
});

test('a part that comes while another phone hands the vehicle over without it is told of, too', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const storeroom = await devices.join();
  const fetched = addOrder(counter.store, { status: 'READY' });
  const part = addOrderLine(counter.store, fetched, { special_order: 1, done_milli: 0 });
  await devices.meet();
  counter.isOnline = false;
  await devices.on(storeroom, ({ call }) => call.workshop.markSpecialPartArrived(fetched, part));
  await devices.on(counter, ({ call }) => call.serviceOrders.pickUpOrder(fetched, pickup(50_000)));
  await devices.meet();
  for (const { store } of devices.all) {
    expect((await store.call.workshop.loadWorkshopHome()).arrivedParts).toMatchObject([{ id: fetched }]);
  }
});

test('a part that comes while another phone tells the customer of an earlier one is still to be told of', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const storeroom = await devices.join();
  const fetched = addOrder(counter.store, { status: 'PICKED_UP' });
  const owed = (description: string) =>
    addOrderLine(counter.store, fetched, { description, special_order: 1, part_owed: 1 });
  const [mirror, battery] = [owed('Spion'), owed('Aki')];
  await devices.on(counter, ({ call }) => call.workshop.markSpecialPartArrived(fetched, mirror));
  await devices.meet();
  counter.isOnline = false;
  await devices.on(storeroom, ({ call }) => call.workshop.markSpecialPartArrived(fetched, battery));
  await devices.on(counter, ({ call }) => call.serviceOrders.noteCustomerTold(fetched));
  await devices.meet();
  const { untoldArrival } = await counter.store.call.workshop.loadServiceOrder(fetched);
  expect(untoldArrival?.parts).toEqual(['Aki']);
});

test('a part that is still to come is on no vehicle, also when that stands ready', async () => {
  const { workshop, serviceOrders } = store.call;
  const onVehicle = () => {
    vi.setSystemTime(Date.now() + 1000);
    const goods = goodsOnVehicles(store.database, currentLocationId(store.database), '2026');
    return [takenMilli(goods, pads, nowIso()), inWorkMilli(goods, pads)];
  };
  expect(onVehicle()).toEqual([0, 1000]);
  await workshop.orderSpecialPart(order, line, nowhere);
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(onVehicle()).toEqual([0, 0]);
  await workshop.markPartsFitted(order, [line]);
  expect(onVehicle()).toEqual([1000, 0]);
});

test('only what the customer wants and has paid enough for is ordered', async () => {
  saveWorkshopSettings(store.context, { partDeposit: { required: true, percent: 30 } });
  const supplierId = addSupplier(store);
  const change = (row: Parameters<typeof addOrderLine>[2] = {}) =>
    updateWhere(store.database, 'service_order_lines', row, 'id = ?', [line]);
  change({ variant_id: addService(store, 'Servis', 1) });
  addLineApproval(store, line, 'DECLINED');
  // What was declined needs no deposit, what was ordered before does.
  addOrderLine(store, order, { special_order: 1, unit_price: 50_000 });
  updateWhere(store.database, 'suppliers', { deleted_at: 'x' }, '1', []);
  const part = { supplierId, eta: '2026-3-1' };
  await expectRefusals(store, () => store.call.workshop.orderSpecialPart(order, line, part), [
    ['INVALID', 'Tanggal perkiraan datang tidak valid', () => Object.assign(part, { eta: null })],
    ['INVALID', 'Hanya part dari katalog yang bisa dipesan ke supplier', () => change({ variant_id: pads })],
    ['INVALID', '"Kampas rem" ditolak pelanggan', () => addLineApproval(store, line, 'APPROVED')],
    [
      'INVALID',
      'DP minimal Rp30.000 (30% dari part pesanan) wajib diterima dulu sebelum part dipesan.',
      () => updateWhere(store.database, 'service_orders', { deposit_amount: 30_000 }, 'id = ?', [order]),
    ],
    [
      'NOT_FOUND',
      'Supplier tidak ditemukan',
      () => updateWhere(store.database, 'suppliers', { deleted_at: null }, '1', []),
    ],
  ]);
  await store.call.workshop.orderSpecialPart(order, line, part);
  const settings = workshopSettings(store.database);
  expect(partDepositAmount(settings, 5)).toBe(2);
  expect(partDepositAmount({ partDeposit: { required: false, percent: 30 } }, 1000)).toBe(0);
});

test('a delivery goes to who has waited longest, as long as it covers all that one needs', async () => {
  const wait = (qty_milli: number, change: Parameters<typeof addOrder>[1] = {}) =>
    addOrderLine(store, addOrder(store, { status: 'WAITING_PARTS', ...change }), {
      description: `${qty_milli}`,
      variant_id: pads,
      special_order: 1,
      qty_milli,
    });
  const at = (hour: number) => ({ received_at: `2026-03-01T0${hour}:00:00Z` });
  wait(1000, { ...at(0), location_id: addOutlet(store, 'Cimahi') });
  addLineApproval(store, wait(1000, at(1)), 'DECLINED');
  const siti = addCustomer(store, 'Siti', { phone: '081234567890' });
  const first = wait(2000, { ...at(2), customer_id: siti });
  wait(4000, at(3));
  wait(1000, at(4));
  const supplier = addSupplier(store);
  workAs(store, addStaff(store, 'Gun', 'GUDANG'));
  const goods = delivery(store, supplier, [{ variantId: pads, qtyMilli: 5000 }], { paymentType: 'CREDIT' });
  const { partsArrived, receiptId, number } = await store.call.purchasing.postGoodsReceipt(goods);
  expect(partsArrived).toEqual([
    { orderNumber: 'WO-4', parts: ['2000'], customerPhone: null, message: expect.stringMatching(/^Halo Siti,\n/) },
  ]);
  const arrivedWith = store.database.selectAll<{ id: string; receipt: string }>(
    'SELECT id, part_receipt_id AS receipt FROM service_order_lines WHERE part_arrived_at IS NOT NULL',
  );
  expect(arrivedWith).toEqual([{ id: first, receipt: receiptId }]);
  expect(notes()).toEqual([`Part sudah datang (${number}): 2000`]);
});

test('who takes in parts, but no vehicles, writes to the customer and leaves it to others to note that', async () => {
  updateWhere(store.database, 'service_orders', { status: 'PICKED_UP' }, 'id = ?', [order]);
  updateWhere(store.database, 'service_order_lines', { special_order: 1, part_owed: 1 }, 'id = ?', [line]);
  const permissions = ['sales.checkout', 'customers.contact', 'purchasing.view', 'purchasing.manage'];
  const role = roleIdOf(store, 'GUDANG');
  updateWhere(store.database, 'roles', { permissions_json: JSON.stringify(permissions) }, 'id = ?', [role]);
  const supplier = addSupplier(store);
  workAs(store, addStaff(store, 'Gun', 'GUDANG'));
  const goods = delivery(store, supplier, [{ variantId: pads }], { paymentType: 'CREDIT', accountId: null });
  const { partsArrived } = await store.call.purchasing.postGoodsReceipt(goods);
  expect(partsArrived).toEqual([
    { orderNumber: 'WO-1', parts: ['Kampas rem'], customerPhone: '0812345678', message: expect.any(String) },
  ]);
});
