import { expect, test, vi } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { sumOf } from '../core/sum-of.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import type { OpnameCountEntry } from '../inventory/opname-steps.ts';
import { countEntries, typedCount } from '../inventory/screens/opname-edits.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

/** `RUNS=200 FIRST=1000` looks further than every day's tests. */
const { RUNS: runs = 5, FIRST: first = 1 } = process.env;
const seeds = Array.from({ length: Number(runs) }, (_, run) => Number(first) + run);

/** Some goods at an outlet, and what a person would find there. */
interface Shelf {
  outlet: string;
  goods: string;
  pieces: number;
  /** When a piece was lost, of which the books know nothing until somebody counts. */
  losses: number[];
  /** The last count that was posted. */
  countedAt: number;
}

interface Sold {
  sale: TestSale;
  shelf: Shelf;
  pieces: number;
  /** What the customer has brought back, and where to. */
  returned: number;
  returnedTo: Shelf | null;
}

test.each(seeds)('what phones have counted, sold, received and taken back lies on the shelf: %i', async (seed) => {
  const random = seededRandom(seed);
  const devices = new SyncedDevices();
  const start = await devices.begin();
  const shelves: Shelf[] = [];
  await devices.on(start, (store) => {
    const outlets = [currentLocationId(store.database), addOutlet(store, 'Cimahi', { code: 'CMH' })];
    addSupplier(store);
    for (const name of ['Oli', 'Busi']) {
      const goods = addGoods(store, { name, sellPrice: 20_000, costPrice: 9000, initialStockMilli: 10_000 });
      shelves.push(
        ...outlets.map((outlet, index) => ({ outlet, goods, pieces: index ? 0 : 10, losses: [], countedAt: 0 })),
      );
    }
  });
  await devices.sync(start);
  await devices.join();
  await devices.join();

  /** Somebody stands at a shelf with a phone. Tells whether the phone has taken what they did. */
  const at = async (device: Device, { outlet }: Shelf, work: (store: TestStore) => unknown): Promise<boolean> => {
    manageOutlet(device.store.database, outlet);
    return (await devices.on(device, work)) !== null;
  };
  const knows = ({ store }: Device, table: string, id: string) =>
    store.database.selectOne(`SELECT 1 FROM ${table} WHERE id = ?`, [id]) !== null;

  const sales: Sold[] = [];
  const counts: { id: string; shelf: Shelf }[] = [];
  const work: ((device: Device, shelf: Shelf) => unknown)[] = [
    async function sellSome(device, shelf) {
      const pieces = 1 + random(3);
      if (shelf.pieces < pieces) return;
      let sale: TestSale | undefined;
      const isSold = await at(device, shelf, async (store) => {
        sale = await sell(store, [[shelf.goods, pieces * 1000]]);
      });
      if (!isSold) return;
      shelf.pieces -= pieces;
      sales.push({ sale: sale as TestSale, shelf, pieces, returned: 0, returnedTo: null });
    },
    async function receive(device, shelf) {
      const pieces = 1 + random(4);
      const isReceived = await at(device, shelf, (store) => {
        const supplier = store.database.selectOne('SELECT id FROM suppliers') as { id: string };
        const lines = [{ variantId: shelf.goods, qtyMilli: pieces * 1000, unitCost: 9000 }];
        const terms = { paymentType: 'CREDIT', accountId: null } as const;
        return store.call.purchasing.postGoodsReceipt(delivery(store, supplier.id, lines, terms));
      });
      if (isReceived) shelf.pieces += pieces;
    },
    async function takeGoodsBack(device, shelf) {
      const sold = sales.find(
        (one) =>
          one.shelf.goods === shelf.goods && one.returned < one.pieces && knows(device, 'sales', one.sale.saleId),
      );
      if (!sold) return;
      const pieces = 1 + random(sold.pieces - sold.returned);
      if (!(await at(device, shelf, (store) => takeBack(store, sold.sale, { 0: pieces * 1000 })))) return;
      shelf.pieces += pieces;
      sold.returned += pieces;
      sold.returnedTo = shelf;
    },
    async function voidSale(device) {
      const sold = oneOf(random, sales);
      if (!sold || sold.returned > 0 || !knows(device, 'sales', sold.sale.saleId)) return;
      const { sale, shelf, pieces } = sold;
      if (!(await at(device, shelf, ({ call }) => call.sales.voidSale(sale.saleId, 'Salah input')))) return;
      shelf.pieces += pieces;
      Object.assign(sold, { returned: pieces, returnedTo: shelf });
    },
    /** A colleague, who hasn't heard of it, writes down once more what has come back. */
    async function takeBackOnceMore(device) {
      const sold = sales.findLast((one) => one.returned === one.pieces && knows(device, 'sales', one.sale.saleId));
      if (!sold?.returnedTo) return;
      await at(device, sold.returnedTo, (store) => takeBack(store, sold.sale, { 0: (1 + random(sold.pieces)) * 1000 }));
    },
    function loseOne(_, shelf) {
      if (shelf.pieces === 0) return;
      shelf.pieces--;
      devices.time += 60_000;
      shelf.losses.push(devices.time);
    },
    async function count(device, shelf) {
      await at(device, shelf, async ({ call }) => {
        const goods = { scope: 'SELECTED', categoryId: null, variantIds: [shelf.goods], note: '' } as const;
        const { id } = await call.inventory.createStockOpname(goods);
        const [line] = (await call.inventory.getStockOpname(id)).lines;
        await call.inventory.saveOpnameCounts(id, [{ lineId: String(line?.id), countedMilli: shelf.pieces * 1000 }]);
        counts.push({ id, shelf });
      });
    },
    async function countAgain(device) {
      const count = oneOf(random, counts);
      if (!count || !knows(device, 'stock_opnames', count.id)) return;
      await at(device, count.shelf, async ({ call }) => {
        const [line] = (await call.inventory.getStockOpname(count.id)).lines;
        const countedMilli = count.shelf.pieces * 1000;
        await call.inventory.saveOpnameCounts(count.id, [{ lineId: String(line?.id), countedMilli }]);
      });
    },
    async function postCount(device) {
      const count = oneOf(random, counts);
      if (!count || !knows(device, 'stock_opnames', count.id)) return;
      const { id, shelf } = count;
      if (!(await at(device, shelf, ({ call }) => call.inventory.postStockOpname(id)))) return;
      const { countedAt } = device.store.database.selectOne(
        'SELECT counted_at AS countedAt FROM stock_opname_items WHERE opname_id = ?',
        [id],
      ) as { countedAt: string };
      shelf.countedAt = Math.max(shelf.countedAt, Date.parse(countedAt));
    },
  ];

  for (let step = 1; step <= 180; step++) {
    const device = oneOf(random, devices.all);
    const event = random(12);
    if (event === 0) device.isOnline = !device.isOnline;
    else if (event < 3) await devices.sync(device);
    else await oneOf(random, work)(device, oneOf(random, shelves));
    if (step % 60 > 0) continue;

    await devices.meet();
    const found = shelves.map(({ pieces, losses, countedAt }) => pieces + losses.filter((at) => at > countedAt).length);
    for (const { store } of devices.all) expect(shelves.map((shelf) => piecesBooked(store, shelf))).toEqual(found);
  }
  for (const { store } of devices.all) store.database.close();
});

interface Vehicle {
  order: string;
  outlet: Place;
  pieces: number;
  step: 'WAITS' | 'IN_PROGRESS' | 'READY';
  wasReady: boolean;
}

/** An outlet with spark plugs. */
interface Place extends Shelf {
  /** Counts that somebody has typed, and not saved yet. */
  typed: { id: string; entries: OpnameCountEntry[]; at: number }[];
}

test.each(seeds)('what is on vehicles is on no shelf, wherever they go while somebody counts: %i', async (seed) => {
  const random = seededRandom(seed);
  const store = openWorkshop();
  const { call, database } = store;
  const { inventory, serviceOrders, workshop } = call;
  let time = Date.parse('2026-03-02T01:00:00Z');
  vi.setSystemTime(time);
  const goods = addGoods(store, { name: 'Busi', sellPrice: 20_000 });
  const outlets = [currentLocationId(database), addOutlet(store, 'Cimahi', { code: 'CMH' })];
  const places = outlets.map((outlet): Place => ({ outlet, goods, pieces: 30, losses: [], countedAt: 0, typed: [] }));
  for (const { outlet } of places) {
    manageOutlet(database, outlet);
    await call.cash.openShift(0);
    recordStockMovement(database, { variantId: goods, locationId: outlet, type: 'INITIAL', qtyMilli: 30_000 });
  }

  const vehicles: Vehicle[] = [];
  const fetched: { vehicle: Vehicle; saleId: string }[] = [];
  const leave = (vehicle: Vehicle) => vehicles.splice(vehicles.indexOf(vehicle), 1);
  const work: ((vehicle: Vehicle | undefined, place: Place) => unknown)[] = [
    async function comeIn(_, place) {
      const pieces = 1 + random(3);
      const line = lineInput({ variantId: goods, qtyMilli: pieces * 1000 });
      const order = await workshop.postVehicleIntake(intake({ lines: [line], approveNow: true }));
      vehicles.push({ order, outlet: place, pieces, step: 'WAITS', wasReady: false });
    },
    async function workOn(vehicle) {
      if (!vehicle || (vehicle.step === 'WAITS' && vehicle.outlet.pieces < vehicle.pieces)) return;
      if (vehicle.step === 'WAITS') vehicle.outlet.pieces -= vehicle.pieces;
      vehicle.step = vehicle.step === 'IN_PROGRESS' ? 'READY' : 'IN_PROGRESS';
      vehicle.wasReady ||= vehicle.step === 'READY';
      await serviceOrders.changeServiceOrderStatus(vehicle.order, vehicle.step);
    },
    async function move(vehicle, place) {
      const target = places.find((other) => other !== place) as Place;
      // What is fitted only by half the books don't know of.
      if (!vehicle || (vehicle.step === 'IN_PROGRESS' && !vehicle.wasReady)) return;
      await serviceOrders.sendOrderTransfer(vehicle.order, target.outlet, 'Alatnya di sana');
      vehicle.outlet = target;
    },
    async function fetch(vehicle) {
      if (vehicle?.step !== 'READY') return;
      const { sale } = await serviceOrders.pickUpOrder(vehicle.order, pickup(vehicle.pieces * 20_000));
      leave(vehicle);
      if (sale) fetched.push({ vehicle, saleId: sale.saleId });
    },
    /** It is still here: somebody has tapped the wrong order. */
    async function voidPayment(_, place) {
      const last = fetched.pop();
      if (!last) return;
      manageOutlet(database, last.vehicle.outlet.outlet);
      await call.sales.voidSale(last.saleId, 'Salah order');
      vehicles.push(last.vehicle);
      manageOutlet(database, place.outlet);
    },
    async function cancel(vehicle) {
      if (!vehicle || random(3) > 0) return;
      const approval = null;
      await workshop.cancelWorkshopOrder(vehicle.order, { reason: 'Batal', refundMethod: null, deposit: 0, approval });
      if (vehicle.step !== 'WAITS') vehicle.outlet.pieces += vehicle.pieces;
      leave(vehicle);
    },
    function loseOne(_, place) {
      if (place.pieces === 0) return;
      place.pieces--;
      place.losses.push(time);
    },
    async function type(_, place) {
      const { id } = await inventory.createStockOpname({ scope: 'ALL', categoryId: null, variantIds: [], note: '' });
      const { lines } = await inventory.getStockOpname(id);
      const inWork = vehicles.filter(({ outlet, step }) => outlet === place && step === 'IN_PROGRESS');
      const found = place.pieces + sumOf(inWork.map(({ pieces }) => pieces));
      const edits = Object.fromEntries(lines.map((line) => [line.id, typedCount(line, String(found))]));
      place.typed.push({ id, entries: countEntries(lines, edits), at: time });
    },
    async function post(_, place) {
      const typed = place.typed.shift();
      if (!typed) return;
      await inventory.saveOpnameCounts(typed.id, typed.entries);
      await inventory.postStockOpname(typed.id);
      place.countedAt = typed.at;
    },
  ];

  for (let step = 1; step <= 150; step++) {
    time += 60_000;
    vi.setSystemTime(time);
    const place = oneOf(random, places);
    manageOutlet(database, place.outlet);
    const here = vehicles.filter(({ outlet }) => outlet === place);
    await oneOf(random, work)(oneOf(random, here), place);
    const found = places.map((one) => {
      const onVehicles = vehicles.filter(({ outlet, step: at }) => outlet === one && at !== 'WAITS');
      const unknown = one.losses.filter((at) => at > one.countedAt).length;
      return one.pieces + unknown + sumOf(onVehicles.map(({ pieces }) => pieces));
    });
    expect(places.map((one) => piecesBooked(store, one))).toEqual(found);
  }
});

const piecesBooked = ({ database }: TestStore, { goods, outlet }: Shelf): number =>
  database.selectOne<{ pieces: number }>(
    'SELECT on_hand_milli / 1000 AS pieces FROM stock_levels WHERE variant_id = ? AND location_id = ?',
    [goods, outlet],
  )?.pieces ?? 0;
