import { expect, test, vi } from 'vitest';
import type { RowChange } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { getServiceOrderRow } from './order-records.ts';

interface Before {
  decision?: 'APPROVED' | 'DECLINED';
  /** To which the customer hasn't agreed yet. */
  newPrice?: number;
}

/** An order whose agreed work is done, with a finding to which the customer has said nothing yet. */
async function readyWithFinding({ decision = 'APPROVED', newPrice }: Before = {}) {
  const store = openWorkshop();
  const { call, database } = store;
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  const line = addOrderLine(store, order);
  addLineApproval(store, line, decision);
  const finding = addOrderLine(store, order, { description: 'Kampas rem', unit_price: 45_000 });
  if (newPrice) await call.serviceOrders.changeOrderLines(order, { change: [{ id: line, unitPrice: newPrice }] });
  await call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  const status = () => getServiceOrderRow(database, order).status;
  const newWork = async () => (await call.serviceOrders.loadNewWork(order)).map(({ description }) => description);
  return { store, call, order, finding, status, newWork };
}

test('who notes a yes on an order that stands ready says whether the work is still to be done', async () => {
  const toDo = await readyWithFinding();
  const outcome = await toDo.call.workshop.approveEstimate(toDo.order, 'PHONE');
  expect([outcome?.status, toDo.status()]).toEqual(['IN_PROGRESS', 'IN_PROGRESS']);
  const { inProgress } = await toDo.call.workshop.loadWorkshopBoard();
  expect(inProgress.map(({ newWork }) => newWork)).toEqual([['Kampas rem']]);
  await toDo.call.serviceOrders.changeServiceOrderStatus(toDo.order, 'READY');
  expect(await toDo.newWork()).toEqual([]);

  const done = await readyWithFinding();
  const yes = { lineId: done.finding, decision: 'APPROVED' } as const;
  await done.call.workshop.recordLineDecisions(done.order, [yes], 'IN_STORE', { isDone: true });
  expect([done.status(), await done.newWork()]).toEqual(['READY', []]);
  // The second one isn't there yet.
  await done.call.serviceOrders.changeOrderLines(done.order, { change: [{ id: done.finding, qtyMilli: 2000 }] });
  await done.call.workshop.recordLineDecisions(done.order, [yes], 'IN_STORE');
  expect(done.status()).toBe('IN_PROGRESS');
});

test('a yes by link leaves the order ready, and nothing is paid before somebody says that the work is done', async () => {
  const { store, call, order, finding, status, newWork } = await readyWithFinding();
  addLineApproval(store, finding, 'APPROVED', { channel: 'LINK' });
  expect([status(), await newWork()]).toEqual(['READY', ['Kampas rem']]);
  const { ready } = await call.workshop.loadWorkshopBoard();
  expect(ready.map((card) => card.newWork)).toEqual([['Kampas rem']]);
  expect(await call.workshop.loadServiceOrder(order)).toMatchObject({ estimate: { newWork: ['Kampas rem'] } });
  await expect(call.serviceOrders.pickUpOrder(order, pickup(95_000))).rejects.toMatchObject({ code: 'NEW_WORK' });
  await call.serviceOrders.noteWorkDone(order, [finding]);
  expect(await call.serviceOrders.pickUpOrder(order, pickup(95_000))).toMatchObject({ sale: { grandTotal: 95_000 } });
});

test('a part that comes when the vehicle stands ready is fitted before it is paid', async () => {
  const store = openWorkshop();
  const { workshop, serviceOrders } = store.call;
  const order = addOrder(store, { status: 'WAITING_PARTS' });
  const battery = addOrderLine(store, order, { description: 'Aki', special_order: 1 });
  addLineApproval(store, battery, 'APPROVED');
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(await serviceOrders.loadNewWork(order)).toEqual([]);
  await workshop.markSpecialPartArrived(order, battery);
  await expect(serviceOrders.pickUpOrder(order, pickup(50_000))).rejects.toMatchObject({ code: 'NEW_WORK' });
});

test.each<[string, Before]>([
  ['the price of the other work was corrected', { newPrice: 60_000 }],
  ['the customer had declined all else', { decision: 'DECLINED' }],
])('what is agreed to by link is asked for, also when %s', async (_, before) => {
  const { store, call, order, finding, newWork } = await readyWithFinding(before);
  const waiting = (await call.workshop.loadServiceOrder(order)).estimate.question?.awaiting ?? [];
  expect(waiting).toContain(finding);
  for (const line of waiting) addLineApproval(store, line, 'APPROVED', { channel: 'LINK' });
  expect(await newWork()).toEqual(['Kampas rem']);
});

/** What becomes of brake pads to which the customer had agreed, and of their order. */
type Step = 'dearer' | 'more' | 'yes' | 'ready' | 'ready without them' | 'back';

test.each<{ steps: Step[]; other?: RowChange<'service_order_lines'> | null; asked: string[] }>([
  { steps: ['dearer', 'ready'], asked: ['Kampas rem'] },
  { steps: ['more', 'ready'], asked: ['Kampas rem'] },
  { steps: ['dearer', 'ready', 'back', 'ready'], asked: ['Kampas rem'] },
  { steps: ['ready', 'dearer'], asked: [] },
  { steps: ['ready', 'dearer', 'back', 'ready'], asked: [] },
  { steps: ['ready', 'back', 'more', 'ready'], asked: ['Kampas rem'] },
  // Nothing else on the bill has cost anything yet.
  { steps: ['dearer', 'ready'], other: { unit_price: 0 }, asked: ['Kampas rem'] },
  { steps: ['dearer', 'ready'], other: { special_order: 1 }, asked: ['Kampas rem'] },
  // There was nothing else to finish.
  { steps: ['dearer', 'ready'], other: null, asked: [] },
  { steps: ['dearer', 'ready without them'], other: null, asked: ['Kampas rem'] },
  // The customer has agreed while somebody was saying that they aren't done.
  { steps: ['dearer', 'yes', 'ready without them'], asked: ['Kampas rem'] },
])('brake pads, $steps, then agreed to by link beside $other: $asked', async ({ steps, other = {}, asked }) => {
  const store = openWorkshop();
  const { changeOrderLines, changeServiceOrderStatus, loadNewWork } = store.call.serviceOrders;
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  const pads = addOrderLine(store, order, { description: 'Kampas rem' });
  for (const line of [pads, ...(other ? [addOrderLine(store, order, other)] : [])]) {
    addLineApproval(store, line, 'APPROVED');
  }
  const take: Record<Step, () => Promise<unknown>> = {
    dearer: () => changeOrderLines(order, { change: [{ id: pads, unitPrice: 65_000 }] }),
    more: () => changeOrderLines(order, { change: [{ id: pads, qtyMilli: 2000 }] }),
    yes: async () => addLineApproval(store, pads, 'APPROVED', { channel: 'LINK' }),
    ready: () => changeServiceOrderStatus(order, 'READY'),
    'ready without them': () => changeServiceOrderStatus(order, 'READY', null, [pads]),
    back: () => changeServiceOrderStatus(order, 'IN_PROGRESS'),
  };
  for (const step of [...steps, 'yes'] as const) await take[step]();
  expect((await loadNewWork(order)).map(({ description }) => description)).toEqual(asked);
});

test('where the customer was never asked, the whole bill is done, but for what comes later', async () => {
  const store = openWorkshop();
  const { call } = store;
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  addOrderLine(store, order);
  const battery = addOrderLine(store, order, { description: 'Aki', special_order: 1 });
  await call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(await call.serviceOrders.loadNewWork(order)).toEqual([]);
  await call.workshop.markSpecialPartArrived(order, battery);
  await call.serviceOrders.changeOrderLines(order, { add: [lineInput({ description: 'Spion', unitPrice: 60_000 })] });
  expect(await call.serviceOrders.loadNewWork(order)).toMatchObject([{ description: 'Aki' }, { description: 'Spion' }]);
  await call.serviceOrders.noteWorkDone(order, [battery]);
  expect(await call.serviceOrders.loadNewWork(order)).toMatchObject([{ description: 'Spion' }]);
});

test.each<{ added: 'before' | 'after'; stands: 'on its way' | 'fitted'; isAsked: boolean }>([
  { added: 'before', stands: 'on its way', isAsked: false },
  { added: 'after', stands: 'on its way', isAsked: true },
  { added: 'after', stands: 'fitted', isAsked: false },
])('whether who was never asked is asked about a part from $added "ready", $stands: $isAsked', async (given) => {
  const store = openWorkshop();
  const { workshop, serviceOrders } = store.call;
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  addOrderLine(store, order);
  const add = [lineInput({ variantId: addGoods(store, { name: 'Shock', sellPrice: 900_000 }) })];
  if (given.added === 'after') await serviceOrders.changeServiceOrderStatus(order, 'READY');
  const [shock] = (await serviceOrders.changeOrderLines(order, { add })) as [string];
  await workshop.orderSpecialPart(order, shock, { supplierId: null, eta: null });
  if (given.added === 'before') await serviceOrders.changeServiceOrderStatus(order, 'READY');
  if (given.stands === 'fitted') await workshop.markPartsFitted(order, [shock]);
  const { question } = (await workshop.loadServiceOrder(order)).estimate;
  expect(question?.awaiting.includes(shock) ?? false).toBe(given.isAsked);
});

test('who writes the whole bill when the vehicle stands ready isn’t asked for a part of it', async () => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  const store = openWorkshop();
  const { changeServiceOrderStatus, changeOrderLines, loadNewWork } = store.call.serviceOrders;
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  await changeServiceOrderStatus(order, 'READY');
  vi.setSystemTime('2026-01-05T03:10:00Z');
  for (const description of ['Servis', 'Oli']) {
    await changeOrderLines(order, { add: [lineInput({ description, unitPrice: 50_000 })] });
  }
  expect(await loadNewWork(order)).toEqual([]);
});

test.each<[string, number | null, string[]]>([
  ['0.2.8 noted nothing', null, []],
  ['0.3.0 noted that nobody had been asked', 0, ['Aki']],
])('an order that stands ready since an earlier version is done with its bill: %s', async (_, done_milli, asked) => {
  const store = openWorkshop();
  const { call } = store;
  const order = addOrder(store, { status: 'READY' });
  addOrderLine(store, order, { done_milli });
  addOrderLine(store, order, { unit_price: 0, done_milli: done_milli === 0 ? 1000 : null });
  addOrderLine(store, order, { description: 'Aki', special_order: 1, part_arrived_at: '2026-01-05', done_milli });
  const work = await call.serviceOrders.loadNewWork(order);
  expect(work.map(({ description }) => description)).toEqual(asked);
  const ids = work.map(({ id }) => id);
  await call.serviceOrders.noteWorkDone(order, ids);
  expect(await call.serviceOrders.loadNewWork(order)).toEqual([]);
});

test('an order that an earlier version has finished asks for nothing but what is agreed to now', async () => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  const store = openWorkshop();
  const { call } = store;
  const order = addOrder(store, { status: 'READY', ready_at: nowIso() });
  const shared = addOrderLine(store, order);
  addLineApproval(store, shared, 'APPROVED');
  const lineId = addOrderLine(store, order, { description: 'Spion' });
  expect(await call.serviceOrders.loadNewWork(order)).toEqual([]);
  vi.setSystemTime('2026-01-05T03:10:00Z');
  await call.workshop.splitLine(order, shared, null);
  await call.workshop.recordLineDecisions(order, [{ lineId, decision: 'APPROVED' }], 'IN_STORE', { isDone: true });
  expect(await call.serviceOrders.loadNewWork(order)).toEqual([]);
});

test('work that the counter adds while the mechanic, unaware of it, finishes is asked for', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const garage = await devices.join();
  const order = addOrder(counter.store, { status: 'IN_PROGRESS' });
  const oil = addOrderLine(counter.store, order, { description: 'Oli' });
  for (const line of [oil, addOrderLine(counter.store, order)]) addLineApproval(counter.store, line, 'APPROVED');
  await devices.meet();
  garage.isOnline = false;
  await devices.on(counter, async ({ call }) => {
    const spray = lineInput({ description: 'Semprot rantai', unitPrice: 15_000 });
    await call.serviceOrders.changeOrderLines(order, { add: [spray], change: [{ id: oil, qtyMilli: 2000 }] });
    await call.workshop.approveEstimate(order);
  });
  await devices.on(garage, ({ call }) => call.serviceOrders.changeServiceOrderStatus(order, 'READY'));
  await devices.meet();
  for (const { store } of devices.all) {
    expect(getServiceOrderRow(store.database, order).status).toBe('READY');
    expect(await store.call.serviceOrders.loadNewWork(order)).toMatchObject([
      { description: 'Oli' },
      { description: 'Semprot rantai' },
    ]);
  }
});
