import { beforeEach, expect, test } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { writeSetting } from '../core/settings.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addOrder, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { stepOnTwoPhones } from '../testing/two-phones.ts';
import { pendingOrderTransfer } from './order-guards.ts';
import { listServiceOrders } from './order-list.ts';
import { getServiceOrderRow } from './order-records.ts';
import { acceptOrderTransfer } from './order-transfers.ts';
import { bringGoodsBack } from './take-goods-along.ts';
import { workshopDetails } from './workshop-details.ts';

let store: TestStore;
let here: string;
let branch: string;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  here = currentLocationId(store.database);
  branch = addOutlet(store, 'Bekasi');
  order = addOrder(store, { details: { bay: 'Lift 1' } });
});

const send = (reason = 'Alatnya di sana', to = branch) => store.call.serviceOrders.sendOrderTransfer(order, to, reason);
const transferId = () => String(pendingOrderTransfer(store.database, order)?.id);
const outlet = () => getServiceOrderRow(store.database, order).location_id;
const notes = () =>
  store.database
    .selectAll<{ note: string }>('SELECT note FROM service_order_events ORDER BY rowid')
    .map(({ note }) => note);
/** Puts the device into another outlet. */
const standAt = (locationId: string) => writeSetting(store.database, 'device.location', { locationId });
const beCashier = (...outlets: string[]) =>
  workAs(store, addStaff(store, 'Budi', 'CASHIER', { location_ids_json: JSON.stringify(outlets) }));

test('an owner sends an order on at once, and off its lift', async () => {
  expect(await send(' Alatnya di sana ')).toBe(true);
  expect(outlet()).toBe(branch);
  expect(workshopDetails(getServiceOrderRow(store.database, order))).toMatchObject({ plate: 'B 1234 XYZ', bay: null });
  expect(notes()).toEqual(['Dipindah ke Bekasi: Alatnya di sana', 'Diterima di Bekasi']);
  expect(store.database.selectOne('SELECT status, version, paid_state FROM service_order_transfers')).toEqual({
    status: 'RECEIVED',
    version: 2,
    paid_state: 'UNPAID',
  });
});

test('anybody else’s order waits for the other outlet, which must have the vehicle', async () => {
  beCashier(here, branch);
  expect(await send()).toBe(false);
  const transfer = transferId();
  await expect(store.call.serviceOrders.changeServiceOrderStatus(order, 'ESTIMATE')).rejects.toMatchObject({
    code: 'IN_TRANSFER',
  });
  const accept = () => store.call.serviceOrders.acceptOrderTransfer(transfer);
  const offered = async () => (await store.call.workshop.loadServiceOrder(order)).transfer;
  await expect(accept()).rejects.toThrow('Terima order ini dari perangkat cabang Bekasi');
  expect(await offered()).toMatchObject({ canAccept: false, canCancel: true });
  standAt(branch);
  expect(await offered()).toMatchObject({ canAccept: true });
  await accept();
  expect(outlet()).toBe(branch);
  await expect(store.call.serviceOrders.cancelOrderTransfer(transfer)).rejects.toThrow('sudah selesai atau dibatalkan');
});

test('who works at the other outlet alone finds the order in the list, not yet on the board, and takes it in', async () => {
  beCashier(here);
  await send();
  store.database.execute('UPDATE users SET location_ids_json = ?', [JSON.stringify([branch])]);
  standAt(branch);
  const { orders, counts } = await store.call.serviceOrders.loadOrderList({ filter: 'open', limit: 9 });
  expect([orders, counts]).toMatchObject([[{ id: order, movingTo: 'Bekasi' }], { open: 1 }]);
  const [coming] = (await store.call.serviceOrders.loadOrderList({ filter: 'all', search: '1234', limit: 9 })).orders;
  expect(listServiceOrders(store.context, { filter: 'open', limit: 9 })).toEqual([]);
  const { transfer } = await store.call.workshop.loadServiceOrder(String(coming?.id));
  expect(transfer).toMatchObject({ canAccept: true, canCancel: false });
  await store.call.serviceOrders.acceptOrderTransfer(String(transfer?.id));
  expect(outlet()).toBe(branch);
});

test('an order that was fetched before the other outlet took it in stays where it was paid', async () => {
  beCashier(here);
  await send();
  const transfer = transferId();
  store.database.execute("UPDATE service_orders SET status = 'PICKED_UP'");
  store.database.execute('UPDATE users SET location_ids_json = ?', [JSON.stringify([branch])]);
  standAt(branch);
  await expect(store.call.serviceOrders.acceptOrderTransfer(transfer)).rejects.toThrow('sudah diambil');
  expect(outlet()).toBe(here);
  expect((await store.call.workshop.loadServiceOrder(order)).transfer).toBeNull();
  // Nobody there looks for a vehicle that doesn't come.
  expect(await store.call.serviceOrders.loadOrderList({ filter: 'all', limit: 9 })).toMatchObject({ orders: [] });
});

test('a move that is taken back leaves the order where it was, and another can follow', async () => {
  beCashier(here);
  await send();
  await expect(store.call.serviceOrders.acceptOrderTransfer(transferId())).rejects.toThrow(
    'Cabang tujuan di luar akses Anda',
  );
  await store.call.serviceOrders.cancelOrderTransfer(transferId());
  expect(notes().at(-1)).toBe('Pemindahan ke Bekasi dibatalkan');
  expect(outlet()).toBe(here);
  await send();
});

/** An order of a vehicle with two plugs that stands ready. */
async function readyOrder({ call }: TestStore, plugs: string): Promise<string> {
  const lines = [lineInput({ variantId: plugs, qtyMilli: 2000 })];
  const id = await call.workshop.postVehicleIntake(intake({ lines, approveNow: true }));
  for (const status of ['IN_PROGRESS', 'READY'] as const) await call.serviceOrders.changeServiceOrderStatus(id, status);
  return id;
}

const stockOf = ({ database }: TestStore) =>
  database.selectAll(
    `SELECT name, on_hand_milli AS milli, avg_cost AS cost FROM stock_levels JOIN locations l ON l.id = location_id
     ORDER BY name`,
  );

test('what is fitted goes from the books of one outlet to those of the other, once and at its cost', async () => {
  const { call, database, context } = store;
  const plugs = addGoods(store, { sellPrice: 20_000, costPrice: 9000, initialStockMilli: 10_000 });
  order = await readyOrder(store, plugs);
  const third = addOutlet(store, 'Cimahi');
  beCashier(here, branch, third);
  await send();
  expect(stockOf(store)).toMatchObject([{ milli: 10_000 }]);
  standAt(branch);
  const transfer = transferId();
  stepOnTwoPhones(store, () => acceptOrderTransfer(context, transfer));
  const [atBranch, left] = [
    { name: 'Bekasi', milli: 2000, cost: 9000 },
    { name: 'Toko Utama', milli: 8000, cost: 9000 },
  ];
  expect(stockOf(store)).toEqual([atBranch, left]);

  await send('Mekaniknya di sana', third);
  standAt(third);
  await call.serviceOrders.acceptOrderTransfer(transferId());
  await call.cash.openShift(0);
  await call.serviceOrders.pickUpOrder(order, pickup(40_000));
  expect(stockOf(store)).toEqual([{ ...atBranch, milli: 0 }, { name: 'Cimahi', milli: 0, cost: 9000 }, left]);
  expect(database.selectOne('SELECT cost_snapshot AS cost FROM sale_items')).toEqual({ cost: 9000 });
});

test('a part that came off on the way stays on the shelf of the outlet that took it off', async () => {
  const { call, database, context } = store;
  order = await readyOrder(store, addGoods(store, { sellPrice: 20_000, initialStockMilli: 10_000 }));
  await send();
  standAt(branch);
  const line = database.selectOne('SELECT id FROM service_order_lines') as { id: string };
  await call.serviceOrders.changeOrderLines(order, { change: [{ id: line.id, qtyMilli: 1000 }] });
  await send('Mekaniknya di sana', addOutlet(store, 'Cimahi'));
  // As after each sync.
  bringGoodsBack(context);
  expect(stockOf(store)).toMatchObject([{ milli: 1000 }, { name: 'Cimahi', milli: 1000 }, { milli: 8000 }]);
});

test('two owners who move an order to the same outlet apart move its goods once', async () => {
  const devices = new SyncedDevices();
  const office = await devices.begin();
  const to = String(await devices.on(office, (shop) => addOutlet(shop, 'Bekasi')));
  const id = await devices.on(office, (shop) => readyOrder(shop, addGoods(shop, { initialStockMilli: 10_000 })));
  await devices.sync(office);
  const phones = [office, await devices.join()];
  for (const phone of phones) {
    await devices.on(phone, ({ call }) => call.serviceOrders.sendOrderTransfer(String(id), to, 'Dekat rumah'));
  }
  await devices.meet();
  for (const phone of phones) {
    expect(stockOf(phone.store)).toMatchObject([
      { name: 'Bekasi', milli: 2000 },
      { name: 'Toko Utama', milli: 8000 },
    ]);
  }
});

test('who hands a vehicle over before hearing that it was moved has sold what was on it', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const to = String(await devices.on(counter, (shop) => addOutlet(shop, 'Bekasi')));
  const id = String(
    await devices.on(counter, (shop) => readyOrder(shop, addGoods(shop, { initialStockMilli: 10_000 }))),
  );
  await devices.sync(counter);
  const office = await devices.join();
  counter.isOnline = false;
  await devices.on(office, ({ call }) => call.serviceOrders.sendOrderTransfer(id, to, 'Dekat rumah'));
  await devices.on(counter, async ({ call }) => {
    const { total } = await call.serviceOrders.loadPickupBill(id, { discount: null, useQuota: true });
    return call.serviceOrders.pickUpOrder(id, pickup(total));
  });
  await devices.meet();
  for (const { store: shop } of devices.all) {
    expect(stockOf(shop)).toMatchObject([
      { name: 'Bekasi', milli: 0 },
      { name: 'Toko Utama', milli: 8000 },
    ]);
  }
});

test('what is fitted has left the shelf it came from, though another outlet had taken in a vehicle that was never sent', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const id = String(
    await devices.on(counter, (shop) =>
      readyOrder(shop, addGoods(shop, { sellPrice: 20_000, initialStockMilli: 10_000 })),
    ),
  );
  const to = addOutlet(counter.store, 'Bekasi');
  const outlets = JSON.stringify([currentLocationId(counter.store.database)]);
  workAs(counter.store, addStaff(counter.store, 'Budi', 'CASHIER', { location_ids_json: outlets }));
  await devices.on(counter, ({ call }) => call.serviceOrders.sendOrderTransfer(id, to, 'Alatnya di sana'));
  await devices.sync(counter);
  const office = await devices.join();
  const transfer = String(pendingOrderTransfer(office.store.database, id)?.id);
  counter.isOnline = false;
  await devices.on(office, ({ call }) => call.serviceOrders.acceptOrderTransfer(transfer));
  await devices.on(counter, async ({ call }) => {
    await call.serviceOrders.cancelOrderTransfer(transfer);
    await call.serviceOrders.pickUpOrder(id, pickup(40_000));
  });
  await devices.meet();
  expect(stockOf(office.store)).toMatchObject([{ milli: 0 }, { milli: 8000 }]);
});

test('what is fitted goes where the vehicle is, though two owners have sent that to different outlets', async () => {
  const devices = new SyncedDevices();
  const office = await devices.begin();
  const id = String(
    await devices.on(office, (shop) => readyOrder(shop, addGoods(shop, { initialStockMilli: 10_000 }))),
  );
  const targets = [addOutlet(office.store, 'Bekasi'), addOutlet(office.store, 'Cimahi')];
  await devices.sync(office);
  const phones = [office, await devices.join()];
  for (const [index, phone] of phones.entries()) {
    phone.isOnline = false;
    const to = String(targets[index]);
    await devices.on(phone, ({ call }) => call.serviceOrders.sendOrderTransfer(id, to, 'Dekat rumah'));
    devices.time += 60_000;
  }
  await devices.meet();
  for (const { store: shop } of phones) {
    expect(stockOf(shop)).toMatchObject([{ milli: 0 }, { name: 'Cimahi', milli: 2000 }, { milli: 8000 }]);
  }
});

test('an outlet that has closed over an order lets the owner fetch it, and nobody else', async () => {
  const owner = store.context.session.userId;
  const targets = async () => (await store.call.workshop.loadServiceOrder(order)).transferTargets;
  await send();
  expect(await targets()).toEqual([]);
  store.database.execute('UPDATE locations SET active = 0 WHERE id = ?', [branch]);
  beCashier(here, branch);
  expect(await targets()).toEqual([]);
  workAs(store, owner);
  expect(await targets()).toMatchObject([{ id: here }]);
  await send('Tutup', here);
  expect(outlet()).toBe(here);
});

test('what keeps an order from moving is told, and leaves it as it was', async () => {
  beCashier(branch);
  const set = (sql: string) => () => store.database.execute(`UPDATE ${sql}`);
  let [to, reason] = ['?', 'x'.repeat(201)];
  set("service_orders SET status = 'PICKED_UP'")();
  set("locations SET archived_at = '2026' WHERE name = 'Bekasi'")();
  await expectRefusals(store, () => send(reason, to), [
    [
      'VALIDATION',
      'Maksimal 200 karakter',
      () => {
        reason = ' '.repeat(200);
      },
    ],
    [
      'NOT_FOUND',
      'Cabang tidak ditemukan',
      () => {
        to = here;
      },
    ],
    [
      'INVALID',
      'Order yang sudah diambil atau dibatalkan tidak bisa dipindah',
      set("service_orders SET status = 'READY'"),
    ],
    [
      'INVALID',
      'Pilih cabang tujuan yang lain',
      () => {
        to = branch;
      },
    ],
    ['INVALID', 'Cabang tujuan tidak aktif', set('locations SET archived_at = NULL')],
    [
      'INVALID',
      'Isi alasan pemindahan',
      () => {
        reason = 'Alat';
      },
    ],
    ['FORBIDDEN', 'Order ini di cabang di luar akses Anda', set('users SET location_ids_json = NULL')],
  ]);
  await send();
  await expect(send()).rejects.toThrow('Order ini sedang dipindah.');
});
