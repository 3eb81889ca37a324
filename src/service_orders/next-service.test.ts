import { expect, test } from 'vitest';
import { saveWorkshopSettings, workshopSettings } from '../store/workshop-settings.ts';
import { lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, finishNewWork, pickup } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';
import { followReading, nextServiceFormDefaults } from './next-service.ts';
import { serviceOrderLines } from './order-records.ts';

const motorcycle = { vehicleType: 'MOTOR', odometer: 12_000, nextService: null };
const agreed = { date: null, km: 15_000, advice: 'Cek rantai' };

test.each([
  {
    name: 'the rule for motorcycles and the advice that is still open',
    details: motorcycle,
    next: { date: '2026-03-31', km: 14_000, advice: 'Ganti ban' },
  },
  {
    name: 'the rule for cars',
    details: { ...motorcycle, vehicleType: 'CAR_BIG' },
    next: { date: null, km: 17_000, advice: 'Ganti ban' },
  },
  {
    name: 'no distance where nobody read the odometer',
    details: { ...motorcycle, odometer: null },
    next: { date: '2026-03-31', km: null, advice: 'Ganti ban' },
  },
  {
    name: 'what was agreed before',
    details: { ...motorcycle, nextService: agreed },
    next: { ...agreed, date: '2026-03-31' },
  },
])('the next service begins with $name', ({ details, next }) => {
  const { database, context } = openWorkshop();
  saveWorkshopSettings(context, { reminder: { MOTOR: { km: 2000, months: 2 }, CAR: { km: 5000, months: 0 } } });
  expect(nextServiceFormDefaults(details, workshopSettings(database), '2026-01-31', 'Ganti ban')).toEqual(next);
});

test.each([
  { name: 'what was reckoned from it', next: { date: null, km: 14_000, advice: null }, km: 15_500 },
  {
    name: 'what the vehicle has passed',
    next: { date: null, km: 13_000, advice: null, asked: true as const },
    km: 15_500,
  },
  { name: 'nothing that lies ahead', next: { date: null, km: 16_000, advice: null }, km: 16_000 },
  { name: 'nothing that was emptied', next: { date: null, km: null, advice: null, asked: true as const }, km: null },
])('a reading that is put right moves $name', ({ next, km }) => {
  const { database, context } = openWorkshop();
  saveWorkshopSettings(context, { reminder: { MOTOR: { km: 2000, months: 2 }, CAR: { km: 5000, months: 0 } } });
  const before = { ...motorcycle, nextService: next };
  const after = { ...before, odometer: 13_500 };
  expect(followReading(before, after, workshopSettings(database))).toEqual({ ...next, km });
});

test('a wash leaves the oil change where it is, until the oil is changed with it', async () => {
  const store = openWorkshop();
  const { serviceOrders, workshop } = store.call;
  const vehicleId = addVehicle(store, {});
  const [oil, wash] = [addGoods(store, { name: 'Oli' }), addService(store, 'Cuci', 15_000)];
  const takeIn = (odometer: number, variant_id: string) => {
    const order = addOrder(store, { status: 'IN_PROGRESS', details: { vehicleId, odometer } });
    addOrderLine(store, order, { variant_id, description: 'Cuci' });
    return order;
  };
  const finish = async (order: string, isSaved: boolean) => {
    const next = (await workshop.loadServiceOrder(order)).road.nextService;
    if (next && isSaved) await workshop.saveNextService(order, next);
    await serviceOrders.changeServiceOrderStatus(order, 'READY');
    return [next?.km, reminder()];
  };
  const reminder = () => store.database.selectOne('SELECT next_service_km AS km FROM vehicles')?.km;
  expect(await finish(takeIn(12_000, oil), false)).toEqual([14_000, 14_000]);
  const refused = takeIn(12_400, wash);
  addLineApproval(store, addOrderLine(store, refused, { variant_id: oil }), 'DECLINED');
  expect(await finish(refused, false)).toEqual([14_000, 14_000]);

  const later = takeIn(13_900, wash);
  expect(await finish(later, true)).toEqual([14_000, 14_000]);
  addOrderLine(store, later, { variant_id: oil });
  await finishNewWork(store, later);
  expect(reminder()).toBe(15_900);
  expect(await finish(takeIn(16_000, wash), true)).toEqual([18_000, 18_000]);
  // Whose owner was reminded already is reminded of another service.
  expect(await finish(takeIn(16_500, oil), true)).toEqual([18_500, 18_500]);
  await workshop.noteReminderSent(vehicleId);
  expect(await finish(takeIn(17_000, wash), true)).toEqual([19_000, 19_000]);
});

test.each([
  { description: 'Cuci', km: 14_000 },
  { description: 'Polish bodi', km: 14_000 },
  { description: 'Oli rembes', km: 14_000, unit_price: 0, needs_price: 1 },
  { description: 'Ganti OLI mesin', km: 15_700 },
  { description: 'Service ringan', km: 15_700 },
  { description: 'Tune-up', km: 15_700 },
])('what somebody has typed is moved by a service alone, also without parts: $description', async ({ km, ...line }) => {
  const store = openWorkshop();
  const vehicleId = addVehicle(store, {}, { next_service_km: 14_000 });
  const order = addOrder(store, { status: 'IN_PROGRESS', details: { vehicleId, odometer: 13_700 } });
  addOrderLine(store, order, line);
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(store.database.selectOne('SELECT next_service_km AS km FROM vehicles')).toEqual({ km });
});

test('a part that is still to come moves the reminder once it is fitted', async () => {
  const store = openWorkshop();
  const { serviceOrders, workshop } = store.call;
  const vehicleId = addVehicle(store, {}, { next_service_km: 14_000 });
  const order = addOrder(store, { status: 'IN_PROGRESS', details: { vehicleId, odometer: 13_700 } });
  addOrderLine(store, order, { description: 'Cuci' });
  const part = addOrderLine(store, order, { variant_id: addGoods(store, {}), description: 'Busi', special_order: 1 });
  const reminder = () => store.database.selectOne('SELECT next_service_km AS km FROM vehicles')?.km;
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(reminder()).toBe(14_000);
  await workshop.markPartsFitted(order, [part]);
  expect(reminder()).toBe(15_700);
});

test('an oil change that gets its price once the vehicle is ready moves the reminder at the pickup', async () => {
  const store = openWorkshop();
  const { serviceOrders, workshop } = store.call;
  const vehicleId = addVehicle(store, {}, { next_service_km: 14_000 });
  const order = addOrder(store, { status: 'IN_PROGRESS', details: { vehicleId, odometer: 13_700 } });
  await workshop.recordFinding(order, 'Ganti oli');
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  const [finding] = serviceOrderLines(store.database, order);
  await workshop.priceFinding(order, String(finding?.id), [lineInput({ variantId: addGoods(store, {}) })]);
  await serviceOrders.pickUpOrder(order, pickup(0));
  expect(store.database.selectOne('SELECT next_service_km AS km FROM vehicles')).toEqual({ km: 15_700 });
});

test('who fetches a vehicle late doesn’t lose the reminder of a later visit', async () => {
  const store = openWorkshop();
  const { serviceOrders } = store.call;
  const vehicleId = addVehicle(store, {}, { next_service_km: 14_000 });
  const visit = async (odometer: number, description: string) => {
    const order = addOrder(store, { status: 'IN_PROGRESS', details: { vehicleId, odometer } });
    addOrderLine(store, order, { description });
    await serviceOrders.changeServiceOrderStatus(order, 'READY');
    return order;
  };
  const wash = await visit(12_500, 'Cuci');
  await visit(13_900, 'Ganti oli');
  addOrderLine(store, wash, { description: 'Servis rem' });
  await finishNewWork(store, wash);
  await serviceOrders.pickUpOrder(wash, pickup(100_000));
  expect(store.database.selectOne('SELECT next_service_km AS km FROM vehicles')).toEqual({ km: 15_900 });
});

test('what a wash has told its vehicle itself still follows its reading when it is finished twice', async () => {
  const store = openWorkshop();
  const { serviceOrders, workshop } = store.call;
  const details = { vehicleId: addVehicle(store, {}), odometer: 12_000 };
  const order = addOrder(store, { status: 'IN_PROGRESS', details });
  addOrderLine(store, order, { description: 'Cuci' });
  for (const status of ['READY', 'IN_PROGRESS', 'READY'] as const) {
    await serviceOrders.changeServiceOrderStatus(order, status);
  }
  await workshop.changeWorkshopDetails(order, { odometer: 12_500 });
  expect(store.database.selectOne('SELECT next_service_km AS km FROM vehicles')).toEqual({ km: 14_500 });
});
