import { beforeEach, expect, test } from 'vitest';
import { lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { getServiceOrderRow, serviceOrderLines } from './order-records.ts';

let store: TestStore;
let agus: string;
let budi: string;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  [agus, budi] = [addStaff(store, 'Agus', 'PETUGAS'), addStaff(store, 'Budi', 'PETUGAS')];
  order = addOrder(store, { status: 'APPROVED' });
});

const begin = () => store.call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
const add = (description: string) =>
  store.call.serviceOrders.changeOrderLines(order, { add: [lineInput({ description })] });
const mechanics = () => [
  getServiceOrderRow(store.database, order).assignee_user_id,
  ...serviceOrderLines(store.database, order).map(({ staff_user_id }) => staff_user_id),
];

test('a mechanic who begins takes on what nobody has, and what is added later', async () => {
  addOrderLine(store, order, { staff_user_id: budi });
  addOrderLine(store, order);
  const { session } = store.context;
  workAs(store, agus);
  await begin();
  workAs(store, session.userId);
  await add('Ganti busi');
  // Noted at the counter, for the mechanic who has called it out.
  await store.call.workshop.recordFinding(order, 'Rantai kendur');
  expect(mechanics()).toEqual([agus, budi, agus, agus, agus]);
  const { events } = await store.call.workshop.loadServiceOrder(order);
  expect(events.map(({ note }) => note)).toContain('Dikerjakan oleh Agus');
});

test('a cashier who begins an order for others takes on nothing, and what is added is for who has the rest', async () => {
  addOrderLine(store, order);
  await begin();
  expect(mechanics()).toEqual([null, null]);
  addOrderLine(store, order, { staff_user_id: budi });
  await add('Ganti busi');
  expect(mechanics()).toEqual([null, null, budi, budi]);
});

test('what is taken from its mechanic is nobody’s, and all else of the order is that one’s', async () => {
  const [first] = [addOrderLine(store, order), addOrderLine(store, order)];
  const { session } = store.context;
  workAs(store, agus);
  await begin();
  workAs(store, session.userId);
  await store.call.serviceOrders.changeOrderLines(order, { change: [{ id: first, staffUserId: null }] });
  // The counter adds this before it hears who works on the order.
  addOrderLine(store, order);
  const { estimate } = await store.call.workshop.loadServiceOrder(order);
  expect(estimate.lines.map(({ work }) => work.split(' · ')[1])).toEqual([
    'Mekanik: belum ditentukan',
    'Mekanik: Agus',
    'Mekanik: Agus',
  ]);
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  await store.call.serviceOrders.pickUpOrder(order, pickup(150_000));
  const sold = store.database.selectAll<{ staff: string | null }>(
    'SELECT staff_user_id AS staff FROM sale_items ORDER BY rowid',
  );
  expect(sold.map(({ staff }) => staff)).toEqual([null, agus, agus]);
  for (const paper of [store.call.workshop.loadServiceReceipt, store.call.workshop.loadJobCard]) {
    expect((await paper(order)).text.match(/Mekanik: Agus/g)).toHaveLength(2);
  }
});

test('an order that the wrong mechanic has begun goes along with its work', async () => {
  const line = addOrderLine(store, order);
  workAs(store, agus);
  await begin();
  await store.call.serviceOrders.changeOrderLines(order, { change: [{ id: line, staffUserId: budi }] });
  expect(mechanics()).toEqual([budi, budi]);
  expect((await store.call.workshop.loadMyBoard(false)).inProgress).toEqual([]);
});

test.each([
  {
    name: 'for whom a third one has begun it',
    share: async ([first, second]: string[]) => {
      await give(first, agus);
      await give(second, budi);
      await beginAs(addStaff(store, 'Made', 'PETUGAS'));
    },
  },
  {
    name: 'one of whom has begun it',
    share: async ([first]: string[]) => {
      await beginAs(agus);
      await give(first, budi);
    },
  },
  {
    name: 'who do one piece of work together',
    share: async ([first]: string[]) => {
      await beginAs(agus);
      await store.call.workshop.splitLine(order, String(first), budi);
    },
  },
])('what is added to the work of two is nobody’s until somebody says whose: of two $name', async ({ share }) => {
  await share([addOrderLine(store, order), addOrderLine(store, order)]);
  await add('Poles bodi');
  workAs(store, agus);
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect([mechanics()[0], mechanics().at(-1)]).toEqual([null, null]);
});

test('who has only found what the customer declined doesn’t share the work', async () => {
  addOrderLine(store, order);
  addLineApproval(store, addOrderLine(store, order, { staff_user_id: budi }), 'DECLINED');
  addOrderLine(store, order, { staff_user_id: agus });
  await beginAs(agus);
  expect(mechanics()).toEqual([agus, agus, budi, agus]);
});

test('what a mechanic has by the order alone stays theirs when a second one comes to help', async () => {
  addOrderLine(store, order);
  await beginAs(agus);
  // The counter has added these before it heard who works on the order.
  const [late] = [addOrderLine(store, order), addOrderLine(store, order)];
  await store.call.workshop.splitLine(order, late, budi);
  const [ofOrder, ...ofLines] = mechanics();
  expect(ofOrder).toBeNull();
  expect(ofLines).not.toContain(null);
});

const give = (id: string | undefined, staffUserId: string) =>
  store.call.serviceOrders.changeOrderLines(order, { change: [{ id: String(id), staffUserId }] });

async function beginAs(mechanic: string): Promise<void> {
  const { session } = store.context;
  workAs(store, mechanic);
  await begin();
  workAs(store, session.userId);
}
