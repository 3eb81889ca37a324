import { expect, test } from 'vitest';
import { saveWorkshopSettings, workshopSettings } from '../store/workshop-settings.ts';
import { addLineApproval, addOrder, addOrderLine, finishNewWork } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';
import { followReading, nextServiceFormDefaults } from './next-service.ts';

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
    addOrderLine(store, order, { variant_id });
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
