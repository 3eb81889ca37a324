import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import type { Row } from '../core/schema/contract.ts';
import { sumOf } from '../core/sum-of.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { serviceOrderLines } from '../service_orders/order-records.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { copyDevice, openWorkshop, type TestStore } from '../testing/test-store.ts';
import { stepOnTwoPhones } from '../testing/two-phones.ts';
import { recordStockMovement } from './ledger.ts';
import { postStockOpname } from './opname-steps.ts';
import type { OpnameStart } from './start-opname.ts';

let store: TestStore;
let categoryId: string;
let oil: string;
let plugs: string;

beforeEach(() => {
  vi.setSystemTime('2026-03-05T03:00:00Z');
  store = openWorkshop();
  const category = store.database.selectOne<{ id: string }>('SELECT id FROM categories');
  categoryId = (category as { id: string }).id;
  const costPrice = 20_001;
  oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), costPrice, initialStockMilli: 10_000, categoryId });
  plugs = addGoods(store, { unitId: unitId(store, 'pcs'), costPrice, initialStockMilli: 10_000 });
  later();
});

const start = (change: Partial<OpnameStart> = {}) =>
  store.call.inventory.createStockOpname({ scope: 'ALL', categoryId: null, variantIds: [], note: '', ...change });

const load = (id: string) => store.call.inventory.getStockOpname(id);

/** Saves counts by the name of the goods. */
async function count(id: string, counts: Record<string, number | null>, reason?: string): Promise<void> {
  const { lines } = await load(id);
  const entries = lines
    .filter(({ name }) => name in counts)
    .map(({ id: lineId, name }) => ({ lineId, countedMilli: counts[name] ?? null, ...(reason && { reason }) }));
  await store.call.inventory.saveOpnameCounts(id, entries);
}

/** Each thing that is done here has its own minute. */
function later(): string {
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

function move(qtyMilli: number, variantId = oil): void {
  later();
  const locationId = currentLocationId(store.database);
  recordStockMovement(store.database, { variantId, locationId, type: 'ADJUST', qtyMilli });
}

const stockOf = (variantId: string) =>
  store.database.selectOne<{ milli: number }>('SELECT on_hand_milli AS milli FROM stock_levels WHERE variant_id = ?', [
    variantId,
  ])?.milli;

test.each([
  ['a count after a sale', [-2000], 7000, [], 7000],
  ['a count before a sale', [], 10_000, [-2000], 8000],
  ['nothing left, though some was sold', [-8000], 0, [], 0],
  ['more than there should be, and a delivery later', [-1000], 12_500, [5000], 17_500],
])('%s leaves what was counted, and what moved since', async (_, before, countedMilli, since, left) => {
  const { id, number } = await start();
  for (const qtyMilli of before) move(qtyMilli);
  const systemMilli = 10_000 + sumOf(before);
  const counted = { lineId: String((await load(id)).lines[1]?.id), countedMilli, countedAt: later() };
  for (const qtyMilli of since) move(qtyMilli);
  // Typed long before it is saved.
  await store.call.inventory.saveOpnameCounts(id, [counted]);
  const currentMilli = systemMilli + sumOf(since);
  expect(await load(id)).toMatchObject({
    countedCount: 1,
    lines: [
      { name: 'Busi', countedMilli: null },
      { name: 'Oli', systemMilli, currentMilli, countedMilli },
    ],
  });
  const adjusted = countedMilli === systemMilli ? 0 : 1;
  expect(await store.call.inventory.postStockOpname(id)).toEqual({ adjusted, counted: 1 });
  expect([stockOf(oil), stockOf(plugs)]).toEqual([left, 10_000]);
  const { movements } = await store.call.catalog.loadVariantStockCard(oil);
  expect(movements.filter(({ type }) => type === 'OPNAME')).toMatchObject(
    adjusted ? [{ refNumber: number, reason: `Selisih stock opname ${number}`, at: counted.countedAt }] : [],
  );
});

test('a forgotten count that is posted after a newer one changes nothing', async () => {
  const [forgotten, newer] = [await start(), await start()];
  later();
  await count(forgotten.id, { Oli: 8000 });
  move(-1000);
  later();
  await count(newer.id, { Oli: 6500 });
  await store.call.inventory.postStockOpname(newer.id);
  move(-500);
  await store.call.inventory.postStockOpname(forgotten.id);
  expect(stockOf(oil)).toBe(6000);
});

test('parts on a vehicle that stands ready are not on the shelf, whatever the clock has said', async () => {
  const ahead = '2026-03-06T03:00:00.000Z';
  const orderId = addOrder(store, { status: 'READY', ready_at: ahead });
  const gone = addOrder(store, { status: 'PICKED_UP', ready_at: ahead, picked_up_at: ahead });
  addOrderLine(store, gone, { variant_id: plugs });
  const components = [{ componentVariantId: plugs, qtyMilli: 2000 }];
  const kit = addGoods(store, { name: 'Paket', itemType: 'COMPOSITE', components });
  for (const variant_id of [plugs, kit]) addOrderLine(store, orderId, { variant_id, unit_price: 0 });
  // Whoever counts has to know of these: they may be fitted already, or not.
  const inWork = addOrder(store, { status: 'IN_PROGRESS' });
  addOrderLine(store, inWork, { variant_id: kit, unit_price: 0 });
  // Who was asked wants what is free, too, but neither what was refused nor what still awaits an answer.
  addLineApproval(store, addOrderLine(store, inWork, { variant_id: plugs }), 'DECLINED');
  addOrderLine(store, inWork, { variant_id: plugs });
  const { id } = await start();
  expect(await load(id)).toMatchObject({
    lines: [{ name: 'Busi', systemMilli: 7000, inWorkMilli: 2000 }, { inWorkMilli: 0 }],
  });
  await count(id, { Busi: 6000 });
  later();
  const { inventory, serviceOrders } = store.call;
  await serviceOrders.pickUpOrder(orderId, pickup(0));
  expect(await inventory.postStockOpname(id)).toEqual({ adjusted: 1, counted: 1 });
  expect(stockOf(plugs)).toBe(6000);
});

/** An order of a vehicle that stands ready, with a plug. */
async function readyOrder(): Promise<string> {
  const { serviceOrders, workshop } = store.call;
  const lines = [lineInput({ variantId: plugs, unitPrice: 20_000 })];
  const order = await workshop.postVehicleIntake(intake({ lines, approveNow: true }));
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  return order;
}

test.each([
  ['is worked on again', (order: string) => store.call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS')],
  [
    'goes to another outlet',
    (order: string) => store.call.serviceOrders.sendOrderTransfer(order, addOutlet(store, 'Cabang'), 'Alatnya di sana'),
  ],
  [
    'is agreed to by somebody who was never asked',
    (order: string) => {
      store.database.execute('DELETE FROM service_order_approvals');
      return store.call.workshop.approveEstimate(order);
    },
  ],
  [
    'is given back as it came',
    (order: string) =>
      store.call.workshop.cancelWorkshopOrder(order, {
        reason: 'Batal',
        refundMethod: null,
        deposit: 0,
        approval: null,
      }),
  ],
])('a count holds though a vehicle that stood ready %s before it is saved', async (_, happen) => {
  const order = await readyOrder();
  const { id } = await start({ scope: 'SELECTED', variantIds: [plugs] });
  const counted = { lineId: String((await load(id)).lines[0]?.id), countedMilli: 9000, countedAt: later() };
  later();
  await happen(order);
  later();
  await store.call.inventory.saveOpnameCounts(id, [counted]);
  expect(await store.call.inventory.postStockOpname(id)).toEqual({ adjusted: 0, counted: 1 });
});

test('what was done is on a ready vehicle, whatever its customer is asked since, and may be on one that waits', async () => {
  const { serviceOrders, workshop } = store.call;
  const order = await readyOrder();
  const [line] = serviceOrderLines(store.database, order);
  await serviceOrders.changeOrderLines(order, { change: [{ id: String(line?.id), unitPrice: 25_000 }] });
  const agreedSince = addOrderLine(store, order, { variant_id: plugs, qty_milli: 2000 });
  addLineApproval(store, agreedSince, 'APPROVED');
  const { id } = await start({ scope: 'SELECTED', variantIds: [plugs] });
  expect(await load(id)).toMatchObject({ lines: [{ currentMilli: 9000, inWorkMilli: 0 }] });

  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await workshop.requestPartsForOrder(order, 'Kabel');
  expect(await load(id)).toMatchObject({ lines: [{ currentMilli: 10_000, inWorkMilli: 3000 }] });
});

test('what waited for an answer about its new price may be on a ready vehicle, until somebody says that it is', async () => {
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  const plug = addOrderLine(store, order, { variant_id: plugs });
  for (const line of [plug, addOrderLine(store, order)]) addLineApproval(store, line, 'APPROVED');
  await store.call.serviceOrders.changeOrderLines(order, { change: [{ id: plug, unitPrice: 60_000 }] });
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  const { id } = await start({ scope: 'SELECTED', variantIds: [plugs] });
  expect(await load(id)).toMatchObject({ lines: [{ currentMilli: 10_000, inWorkMilli: 1000 }] });
  addLineApproval(store, plug, 'APPROVED', { channel: 'LINK' });
  expect(await load(id)).toMatchObject({ lines: [{ currentMilli: 10_000, inWorkMilli: 1000 }] });
  await store.call.serviceOrders.noteWorkDone(order, [plug]);
  expect(await load(id)).toMatchObject({ lines: [{ currentMilli: 9000, inWorkMilli: 0 }] });
});

test.each([
  { when: 'other work was finished without it', others: 1, onShelf: 10_000 },
  { when: 'there was nothing else to finish', others: 0, onShelf: 9000 },
  { when: 'it was fitted before it got that price', others: 1, wasReady: true, onShelf: 9000 },
  { when: 'it was added and fitted after the first work', others: 1, isAdded: true, wasReady: true, onShelf: 9000 },
])('a count holds though a new price is agreed to before it is saved, where $when', async (given) => {
  const { inventory, serviceOrders, workshop } = store.call;
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  const goTo = (status: 'READY' | 'IN_PROGRESS') => {
    later();
    return serviceOrders.changeServiceOrderStatus(order, status);
  };
  const beReadyOnce = async () => {
    for (const status of ['READY', 'IN_PROGRESS'] as const) await goTo(status);
  };
  const agreeTo = (line: string) => addLineApproval(store, line, 'APPROVED');
  for (let other = 0; other < given.others; other++) agreeTo(addOrderLine(store, order));
  if (given.isAdded) await beReadyOnce();
  const lineId = addOrderLine(store, order, { variant_id: plugs, created_at: later() });
  agreeTo(lineId);
  if (given.wasReady) await beReadyOnce();
  later();
  await serviceOrders.changeOrderLines(order, { change: [{ id: lineId, unitPrice: 60_000 }] });
  await goTo('READY');
  later();
  const { id } = await start({ scope: 'SELECTED', variantIds: [plugs] });
  const [line] = (await load(id)).lines;
  // With what may be on the vehicle, as the screen asks.
  expect(line?.currentMilli).toBe(given.onShelf);
  const counted = { lineId: String(line?.id), countedMilli: given.onShelf, countedAt: later() };
  later();
  await workshop.recordLineDecisions(order, [{ lineId, decision: 'APPROVED' }], 'IN_STORE', { isDone: true });
  later();
  await inventory.saveOpnameCounts(id, [counted]);
  expect(await inventory.postStockOpname(id)).toEqual({ adjusted: 0, counted: 1 });
});

test('a part that was paid for before it came is missed by nobody who counts', async () => {
  const mirror = addGoods(store, { name: 'Spion' });
  const orderId = addOrder(store, { status: 'READY', ready_at: nowIso() });
  const lineId = addOrderLine(store, orderId, { variant_id: mirror, special_order: 1, unit_price: 0 });
  later();
  const { inventory, serviceOrders, workshop } = store.call;
  await serviceOrders.pickUpOrder(orderId, pickup(0));
  later();
  const { id } = await start({ scope: 'SELECTED', variantIds: [mirror] });
  expect(await load(id)).toMatchObject({ lines: [{ systemMilli: 0 }] });
  await count(id, { Spion: 0 });
  expect(await inventory.postStockOpname(id)).toEqual({ adjusted: 0, counted: 1 });
  move(1000, mirror);
  await workshop.markSpecialPartArrived(orderId, lineId);
  later();
  const next = await start({ scope: 'SELECTED', variantIds: [mirror] });
  expect(await load(next.id)).toMatchObject({ lines: [{ systemMilli: 0 }] });
});

test('a clock that stood a year ahead when goods were counted makes no difference afterwards', async () => {
  const now = Date.now();
  vi.setSystemTime(now + 365 * 86_400_000);
  move(-1000);
  const ahead = await start();
  await count(ahead.id, { Oli: 8000 });
  await store.call.inventory.postStockOpname(ahead.id);
  const unposted = await start();
  await count(unposted.id, { Busi: 9000 });
  vi.setSystemTime(now);
  move(-1000);
  expect(stockOf(oil)).toBe(7000);
  move(5000, plugs);
  await store.call.inventory.postStockOpname(unposted.id);
  expect(stockOf(plugs)).toBe(14_000);
  const { id } = await start();
  later();
  await count(id, { Oli: 5000 });
  await store.call.inventory.postStockOpname(id);
  move(-1000);
  expect(stockOf(oil)).toBe(4000);
});

test('a count that an older version has saved counts from then on', async () => {
  const { id } = await start();
  move(-1000);
  later();
  await count(id, { Oli: 8000 });
  store.database.execute('UPDATE stock_opname_items SET counted_at = NULL, system_qty_milli = 10000');
  later();
  move(-1000);
  later();
  // Also where the count goes on after the update.
  await store.call.inventory.saveOpnameCounts(id, []);
  await store.call.inventory.postStockOpname(id);
  expect(stockOf(oil)).toBe(7000);
});

test('a phone that is updated late takes late sales for a part of the count, as the others do', async () => {
  const { id } = await start();
  later();
  await count(id, { Oli: 8000 });
  await store.call.inventory.postStockOpname(id);
  const { database } = store;
  const [opening] = database.selectAll<Row<'stock_movements'>>('SELECT * FROM stock_movements WHERE variant_id = ?', [
    oil,
  ]);
  setSyncFlag(database, 'applying', '1');
  insertRow(database, 'stock_movements', {
    ...(opening as Row<'stock_movements'>),
    id: 'late',
    type: 'SALE',
    qty_milli: -1000,
  });
  setSyncFlag(database, 'applying', '0');
  expect(stockOf(oil)).toBe(7000);
  database.execute("DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%'");
  store = copyDevice(store);
  expect(stockOf(oil)).toBe(8000);
});

test('what nobody touched keeps what is stored', async () => {
  const { inventory } = store.call;
  const { id } = await start({ note: ' akhir bulan ' });
  await count(id, { Oli: 8500, Busi: 9000 }, 'pecah');
  const [plugLine, oilLine] = (await load(id)).lines.map((line) => line.id) as [string, string];
  await inventory.saveOpnameCounts(id, [
    { lineId: plugLine, reason: ' ' },
    { lineId: oilLine, countedMilli: null },
  ]);
  expect(await load(id)).toMatchObject({
    note: 'akhir bulan',
    diffValue: -20_001,
    lines: [
      { countedMilli: 9000, reason: null },
      { countedMilli: null, reason: 'pecah' },
    ],
  });
  expect(await inventory.listStockOpnames()).toMatchObject([
    { userName: 'Ani', outletName: null, itemCount: 2, countedCount: 1, diffCount: 1 },
  ]);
});

test('a count holds all goods, those of a category, or the chosen ones', async () => {
  addGoods(store, { name: 'Lama' });
  store.database.execute("UPDATE items SET archived = 1 WHERE name = 'Lama'");
  const service = addService(store, 'Servis', 0);
  const names = async (change: Partial<OpnameStart>) =>
    (await load((await start(change)).id)).lines.map(({ name }) => name);
  expect(await names({})).toEqual(['Busi', 'Oli']);
  expect(await names({ scope: 'CATEGORY', categoryId })).toEqual(['Oli']);
  expect(await names({ scope: 'SELECTED', variantIds: [plugs, service] })).toEqual(['Busi']);
  await expectRefusals(store, () => start({ scope: 'SELECTED', variantIds: [service] }), [
    ['INVALID', 'Tidak ada barang untuk di-opname', () => undefined],
  ]);
});

test('a fraction of a piece is found out before any stock has moved', async () => {
  const { id } = await start();
  await count(id, { Oli: 2500, Busi: 2500 });
  await expectRefusals(store, () => store.call.inventory.postStockOpname(id), [
    ['INVALID', 'Jumlah hitung harus bilangan bulat untuk satuan ini', () => count(id, { Oli: null, Busi: null })],
    ['INVALID', 'Belum ada barang yang dihitung', () => store.call.inventory.cancelStockOpname(id)],
    ['INVALID', 'Stok opname ini sudah selesai atau dibatalkan dan tidak bisa diubah', () => undefined],
  ]);
  expect([stockOf(oil), stockOf(plugs)]).toEqual([10_000, 10_000]);
});

test('two phones that post a count move the goods once', async () => {
  const { id } = await start();
  await count(id, { Oli: 7500, Busi: 12_000 });
  stepOnTwoPhones(store, () => postStockOpname(store.context, id));
  expect([stockOf(oil), stockOf(plugs)]).toEqual([7500, 12_000]);
});

test('a count that nobody has finished stays first, however many younger ones there are', async () => {
  const { id } = await start();
  store.database.execute(
    `WITH RECURSIVE other(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM other WHERE n < 200)
     INSERT INTO stock_opnames (id, number, location_id, status, created_at, updated_at)
     SELECT n, n, location_id, 'POSTED', '2999-01-01', updated_at FROM stock_opnames, other`,
  );
  expect((await store.call.inventory.listStockOpnames())[0]?.id).toBe(id);
});

test('a clerk counts the own outlet and learns nothing of costs', async () => {
  const { database, call } = store;
  const main = currentLocationId(database);
  const { id } = await start();
  await count(id, { Oli: 7500 });
  manageOutlet(database, addOutlet(store, 'Cabang'));
  const other = await start();
  database.execute(`UPDATE roles SET permissions_json = '["inventory.view"]' WHERE system_role = 'GUDANG'`);
  workAs(store, addStaff(store, 'Budi', 'GUDANG', { location_ids_json: JSON.stringify([main]) }));

  expect((await call.inventory.listStockOpnames()).map((opname) => opname.id)).toEqual([id]);
  expect(await load(id)).toMatchObject({ diffValue: null, outletName: 'Toko Utama' });
  await expect(load(other.id)).rejects.toMatchObject({ code: 'OTHER_OUTLET' });
});
