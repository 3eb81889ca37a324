import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../testing/test-store.ts';
import { changeOrderLines, type OrderLineChanges } from './change-order-lines.ts';
import { serviceOrderLines } from './order-records.ts';

let store: TestStore;
let order: string;
let brakes: string;
let oil: string;
/** A vehicle is finished, and a cashier is alone with it. */
beforeEach(async () => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  order = addOrder(store, { status: 'IN_PROGRESS' });
  brakes = addOrderLine(store, order, { description: 'Rem', unit_price: 75_000, qty_milli: 2000 });
  oil = addOrderLine(store, order, { description: 'Oli', unit_price: 50_000 });
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  addStaff(store, 'Sri', 'SUPERVISOR');
  workAs(store, addStaff(store, 'Kiki', 'CASHIER'));
});

const supervisor = { username: 'sri', pin: testPin };
const change = (changes: OrderLineChanges, approval: typeof supervisor | null = null) =>
  store.call.serviceOrders.changeOrderLines(order, changes, approval);
const decide = (lineId: string, decision: 'APPROVED' | 'DECLINED', approval: typeof supervisor | null = null) =>
  store.call.workshop.recordLineDecisions(order, [{ lineId, decision }], 'IN_STORE', { reason: 'mahal', approval });
const lastNotes = () =>
  store.database.selectAll<{ note: string }>('SELECT note FROM service_order_events').map(({ note }) => note);
const refused = { code: 'APPROVAL_REQUIRED' };

test.each<[string, number, (approval: typeof supervisor | null) => Promise<unknown>]>([
  ['removed', 150_000, (approval) => change({ remove: [brakes] }, approval)],
  ['declined', 150_000, (approval) => decide(brakes, 'DECLINED', approval)],
  ['fewer', 75_000, (approval) => change({ change: [{ id: brakes, qtyMilli: 1000 }] }, approval)],
  ['cheaper', 140_000, (approval) => change({ change: [{ id: brakes, unitPrice: 5000 }] }, approval)],
])('finished work that is %s takes whoever may give such a discount', async (_, amount, takeOff) => {
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await expect(takeOff(null)).rejects.toMatchObject(refused);
  await takeOff(supervisor);
  const money = amount.toLocaleString('id-ID');
  expect(lastNotes()).toContain(`Keluar dari tagihan: Rem Rp${money} (disetujui Sri)`);
});

test('a cashier takes off as much as they may discount, in however many steps', async () => {
  const cheaper = (unitPrice: number) => change({ change: [{ id: brakes, unitPrice }] });
  await cheaper(70_000);
  await cheaper(65_000);
  await expect(cheaper(60_000)).rejects.toMatchObject(refused);
  expect(lastNotes()).toContain('Keluar dari tagihan: Rem Rp10.000');
  // Put right, it has taken nothing off.
  await cheaper(75_000);
  await cheaper(65_000);
});

test('what comes in the place of finished work, as for another type of vehicle, is answered for like that', async () => {
  const add = [lineInput({ description: 'Rem mobil', unitPrice: 150_000 })];
  const [instead] = changeOrderLines(store.context, order, { add, remove: [brakes] }, null, { trusted: true });
  await expect(decide(String(instead), 'DECLINED')).rejects.toMatchObject(refused);
});

test('what was never on the bill of the finished work is refused without a supervisor', async () => {
  const finding = addOrderLine(store, order, { description: 'Ban tipis', unit_price: 0, needs_price: 1 });
  await change({ change: [{ id: finding, unitPrice: 300_000, needsPrice: false }] });
  const [mirror] = await change({ add: [lineInput({ description: 'Spion', unitPrice: 200_000 })] });
  await decide(String(mirror), 'APPROVED');
  await decide(String(mirror), 'DECLINED');
  await change({ remove: [finding] });
  // Nobody had asked about these two, so both were billed; an answer for one of them doesn't change that.
  await decide(oil, 'APPROVED');
  await expect(decide(brakes, 'DECLINED')).rejects.toMatchObject(refused);
});

test('what still waited while others had their answer is declined freely, and half of a shared line is not', async () => {
  const { call } = store;
  const { changeServiceOrderStatus } = call.serviceOrders;
  await changeServiceOrderStatus(order, 'IN_PROGRESS');
  addLineApproval(store, oil, 'APPROVED');
  const tyres = addOrderLine(store, order, { description: 'Ban', unit_price: 300_000 });
  await changeServiceOrderStatus(order, 'READY');
  await call.workshop.splitLine(order, oil, null);
  const half = store.database.selectOne<{ id: string }>(
    "SELECT id FROM service_order_lines WHERE description = 'Oli' AND id <> ?",
    [oil],
  );
  await decide(tyres, 'DECLINED');
  await expect(decide(String(half?.id), 'DECLINED')).rejects.toMatchObject(refused);
});

test('what was left at the end because its new amount was waiting for an answer may be fitted all the same', async () => {
  order = addOrder(store, { status: 'IN_PROGRESS' });
  const tyre = addOrderLine(store, order, { description: 'Ban', unit_price: 300_000 });
  for (const line of [tyre, addOrderLine(store, order)]) addLineApproval(store, line, 'APPROVED');
  await change({ change: [{ id: tyre, qtyMilli: 2000 }] });
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  await expect(decide(tyre, 'DECLINED')).rejects.toMatchObject(refused);
});

interface Agreed {
  oil: string;
  tyre: string;
  /** Ordered, and never came. */
  battery: string;
}

const setQuantity = (id: string, qtyMilli: number) => change({ change: [{ id, qtyMilli }] });
const agreeByLink = (lineId: string, unit_price: number, qty_milli: number) =>
  addLineApproval(store, lineId, 'APPROVED', { channel: 'LINK', unit_price, qty_milli, at: '2026-01-06' });

test.each<{ name: string; takeOff: (lines: Agreed) => Promise<unknown>; needsSupervisor: boolean }>([
  {
    name: '10 bottles that were typed instead of 2',
    takeOff: ({ oil }) => setQuantity(oil, 10_000).then(() => setQuantity(oil, 2000)),
    needsSupervisor: false,
  },
  {
    name: 'a part that never came',
    takeOff: ({ battery }) => decide(battery, 'DECLINED'),
    needsSupervisor: false,
  },
  {
    name: 'a part that never came, which the customer had ordered by link',
    takeOff: ({ battery }) => {
      agreeByLink(battery, 400_000, 1000);
      return decide(battery, 'DECLINED');
    },
    needsSupervisor: true,
  },
  {
    name: '10 bottles to which the customer agreed by link',
    takeOff: async ({ oil }) => {
      await setQuantity(oil, 10_000);
      agreeByLink(oil, 50_000, 10_000);
      await setQuantity(oil, 2000);
    },
    needsSupervisor: true,
  },
  {
    name: 'a tyre behind more oil',
    takeOff: ({ oil, tyre }) =>
      change({
        change: [
          { id: oil, qtyMilli: 100_000 },
          { id: tyre, qtyMilli: 1 },
        ],
      }),
    needsSupervisor: true,
  },
  {
    name: 'a tyre that is called ordered after version 0.2.8 had seen it fitted',
    takeOff: async ({ tyre }) => {
      updateWhere(store.database, 'service_order_lines', { done_milli: null }, '1', []);
      await store.call.workshop.orderSpecialPart(order, tyre, { supplierId: null, eta: null });
      await decide(tyre, 'DECLINED');
    },
    needsSupervisor: true,
  },
  {
    name: 'a fitted tyre that is called ordered afterwards',
    takeOff: async ({ tyre }) => {
      await store.call.workshop.orderSpecialPart(order, tyre, { supplierId: null, eta: null });
      await decide(tyre, 'DECLINED');
    },
    needsSupervisor: true,
  },
])(
  'of what was agreed to, a cashier takes off $name: supervisor $needsSupervisor',
  async ({ takeOff, needsSupervisor }) => {
    store = openWorkshop();
    const { workshop, serviceOrders } = store.call;
    const lines = Object.entries({ Oli: 50_000, Ban: 300_000, Aki: 400_000 }).map(([name, sellPrice]) =>
      lineInput({ variantId: addGoods(store, { name, sellPrice }) }),
    );
    order = await workshop.postVehicleIntake(intake({ lines, approveNow: true }));
    const idOf = (name: string) =>
      String(serviceOrderLines(store.database, order).find(({ description }) => description === name)?.id);
    const agreed = { oil: idOf('Oli'), tyre: idOf('Ban'), battery: idOf('Aki') };
    await workshop.orderSpecialPart(order, agreed.battery, { supplierId: null, eta: null });
    await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
    await serviceOrders.changeServiceOrderStatus(order, 'READY');
    workAs(store, addStaff(store, 'Kiki', 'CASHIER'));
    const outcome = takeOff(agreed);
    if (needsSupervisor) await expect(outcome).rejects.toMatchObject(refused);
    else await outcome;
  },
);
