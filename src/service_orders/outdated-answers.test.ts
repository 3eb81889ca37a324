import { expect, test } from 'vitest';
import type { RowChange } from '../core/schema/contract.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { latestApprovalsByLine, standingAnswers } from './line-approvals.ts';
import { serviceOrderLines } from './order-records.ts';
import { withdrawOutdatedAnswers } from './outdated-answers.ts';

const decisionsOf = ({ database }: TestStore, order: string) => {
  const latest = latestApprovalsByLine(standingAnswers(database, order));
  return serviceOrderLines(database, order).map(({ id }) => latest.get(id)?.decision ?? 'asked');
};

test('who agreed to a price is asked again about the higher one that another phone was writing, and told so once', async () => {
  const devices = new SyncedDevices();
  const owner = await devices.begin();
  const order = addOrder(owner.store, { status: 'ESTIMATE', customer_id: addCustomer(owner.store, 'Budi') });
  const [brakes, oil] = [
    addOrderLine(owner.store, order, { description: 'Rem', unit_price: 95_000 }),
    addOrderLine(owner.store, order, { description: 'Oli' }),
  ];
  await devices.sync(owner);
  const counter = await devices.join();
  counter.isOnline = false;
  await devices.on(owner, ({ call }) =>
    call.serviceOrders.changeOrderLines(order, {
      change: [
        { id: brakes, unitPrice: 120_000 },
        { id: oil, unitPrice: 45_000 },
      ],
    }),
  );
  await devices.on(counter, ({ call }) => call.workshop.approveEstimate(order));
  await devices.meet();
  for (const { store } of devices.all) {
    expect(decisionsOf(store, order)).toEqual(['asked', 'APPROVED']);
    expect(store.database.selectAll("SELECT note FROM service_order_events WHERE note LIKE 'Tanyakan%'")).toEqual([
      { note: 'Tanyakan lagi: "Rem" disetujui Rp95.000, sekarang Rp120.000' },
    ]);
  }
});

test('a yes to a line that another phone was just sharing between two mechanics holds for both halves', async () => {
  const devices = new SyncedDevices();
  const garage = await devices.begin();
  const order = addOrder(garage.store, { status: 'ESTIMATE' });
  const oil = addOrderLine(garage.store, order, { description: 'Oli' });
  await devices.sync(garage);
  const counter = await devices.join();
  counter.isOnline = false;
  await devices.on(garage, ({ call }) => call.workshop.splitLine(order, oil, null));
  await devices.on(counter, ({ call }) => call.workshop.approveEstimate(order));
  await devices.meet();
  for (const { store } of devices.all) {
    expect(decisionsOf(store, order)).toEqual(['APPROVED', 'APPROVED']);
    expect(store.database.selectAll('SELECT id FROM service_order_approvals')).toHaveLength(2);
  }
  addOrderLine(garage.store, order, { description: 'Oli', qty_milli: 500 });
  await devices.meet();
  expect(decisionsOf(counter.store, order)).toEqual(['APPROVED', 'APPROVED', 'asked']);
});

const agreedTo = (unit_price: number | null, qty_milli = 1000) => ({ unit_price, qty_milli });

test.each<[string, 'APPROVED' | 'DECLINED', RowChange<'service_order_approvals'>, RowChange<'service_orders'>, string]>(
  [
    ['more than was agreed to', 'APPROVED', agreedTo(50_000, 500), {}, 'asked'],
    ['half of a shared line', 'APPROVED', agreedTo(50_000, 2000), {}, 'APPROVED'],
    ['a yes of an earlier version', 'APPROVED', {}, {}, 'APPROVED'],
    ['a no', 'DECLINED', agreedTo(40_000), {}, 'DECLINED'],
    ['what was fetched', 'APPROVED', agreedTo(40_000), { status: 'PICKED_UP' }, 'APPROVED'],
  ],
)('%s', (_, decision, told, state, expected) => {
  const store = openWorkshop();
  const order = addOrder(store, state);
  addLineApproval(store, addOrderLine(store, order), decision, told);
  withdrawOutdatedAnswers(store.database);
  expect(decisionsOf(store, order)).toEqual([expected]);
});

test('what the wrong customer has answered on the page is asked again when the order is given to another', async () => {
  const store = openWorkshop();
  const [budi, siti] = [addCustomer(store, 'Budi'), addCustomer(store, 'Siti')];
  const order = addOrder(store, { customer_id: budi });
  for (const decision of ['APPROVED', 'DECLINED'] as const) {
    addLineApproval(store, addOrderLine(store, order), decision, { channel: 'LINK', customer_id: budi });
  }
  addLineApproval(store, addOrderLine(store, order), 'APPROVED');
  withdrawOutdatedAnswers(store.database);
  expect(decisionsOf(store, order)).toEqual(['APPROVED', 'DECLINED', 'APPROVED']);
  await store.call.serviceOrders.changeOrderCustomer(order, siti);
  expect(decisionsOf(store, order)).toEqual(['asked', 'asked', 'APPROVED']);
});
