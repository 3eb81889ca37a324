import { expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { customPeriod, selectPeriodPreset } from '../core/periods.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { commissionRule, sellWorkOf } from '../testing/test-commissions.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addService } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import type { TestStore } from '../testing/test-store.ts';

const { RUNS: runs = 5, FIRST: first = 1 } = process.env;
const seeds = Array.from({ length: Number(runs) }, (_, run) => Number(first) + run);

const day = (date: number) => new Date(2026, 2, date);

test.each(seeds)(
  'in the end a mechanic has what they earned, whoever paid when, and on which phone: %i',
  async (seed) => {
    const random = seededRandom(seed);
    const devices = new SyncedDevices();
    const start = await devices.begin();
    const joko = addStaff(start.store, 'Joko', 'PETUGAS');
    const services = [20_000, 35_000, 100_000].map((price, index) => addService(start.store, `Servis ${index}`, price));
    await start.store.call.commissions.saveCommissionRule(null, commissionRule());
    await devices.sync(start);
    const wrongClock = () => random(1_200_000) - 600_000;
    await devices.join(wrongClock());
    await devices.join(wrongClock());
    let sold = 0;

    const load = ({ call }: TestStore, from = 1, to = 31) =>
      call.commissions.loadStaffCommission({ staffUserId: joko, period: customPeriod(day(from), day(to)), limit: 0 });
    /** What the screen shows is what is paid. */
    async function pay(store: TestStore, from?: number, to?: number): Promise<void> {
      const { periodFrom, periodTo, due } = await load(store, from, to);
      if (due === 0) return;
      const accountId = accountForPaymentMethod(store.database, 'CASH');
      const payment = { staffUserId: joko, periodFrom, periodTo, due, accountId, amount: due, note: '' };
      await store.call.commissions.payCommission(payment);
    }
    async function takePayoutBack({ call }: TestStore, numbers?: readonly string[]): Promise<void> {
      const payouts = (await call.commissions.listCommissionPayouts()).filter(({ isVoided }) => !isVoided);
      const wrong = numbers ? payouts.find(({ number }) => numbers.includes(number)) : payouts[random(payouts.length)];
      if (wrong) await call.commissions.voidCommissionPayout(wrong.id, 'Salah');
    }
    async function work(store: TestStore): Promise<void> {
      const { grandTotal } = await sellWorkOf(store, joko, oneOf(random, services));
      sold += grandTotal;
    }

    for (let step = 0; step < 80; step++) {
      if (random(4) === 0) devices.time += random(20) * 3_600_000;
      const device = oneOf(random, devices.all);
      const event = random(16);
      if (event === 0) device.isOnline = !device.isOnline;
      else if (event < 4) await devices.sync(device);
      else if (event < 5) await devices.on(device, takePayoutBack);
      else if (event < 10) {
        const from = 1 + random(15);
        await devices.on(device, (store) => pay(store, from, from + random(15)));
      } else await devices.on(device, work);
    }
    await devices.meet();

    const { store } = start;
    let { repeated } = await load(store);
    while (repeated.length > 0) {
      expect(await devices.on(start, () => takePayoutBack(store, repeated))).not.toBeNull();
      ({ repeated } = await load(store));
    }
    await devices.on(start, () => pay(store));
    expect(await load(store)).toMatchObject({ total: sold / 10, paid: sold / 10, due: 0, isSettled: true });
    expect(accountBalance(store.database, accountForPaymentMethod(store.database, 'CASH'))).toBe(sold - sold / 10);
    expect(await store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: sold - sold / 10 });
    for (const device of devices.all) device.store.database.close();
  },
);

test('who took work on earns it on all phones, though theirs was heard only after it was paid', async () => {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  const [joko, budi] = ['Joko', 'Budi'].map((name) => addStaff(counter.store, name, 'PETUGAS')) as [string, string];
  await counter.store.call.commissions.saveCommissionRule(null, commissionRule());
  const order = addOrder(counter.store, { status: 'APPROVED' });
  const line = addOrderLine(counter.store, order);
  await devices.sync(counter);
  const [bay, office] = [await devices.join(), await devices.join()];
  const moveOn = (status: 'IN_PROGRESS' | 'READY') => (store: TestStore) =>
    store.call.serviceOrders.changeServiceOrderStatus(order, status);
  bay.isOnline = false;
  office.isOnline = false;
  const { userId: owner } = bay.store.context.session;
  workAs(bay.store, joko);
  await devices.on(bay, moveOn('IN_PROGRESS'));
  workAs(bay.store, owner);
  const toBudi = { change: [{ id: line, staffUserId: budi }] };
  await devices.on(office, ({ call }) => call.serviceOrders.changeOrderLines(order, toBudi));
  await devices.on(counter, moveOn('IN_PROGRESS'));
  await devices.on(counter, moveOn('READY'));
  await devices.on(counter, ({ call }) => call.serviceOrders.pickUpOrder(order, pickup(50_000)));

  bay.isOnline = true;
  for (const device of [bay, counter]) await devices.sync(device);
  // By now Joko may have been paid.
  await devices.meet();
  await devices.join();
  for (const { store } of devices.all) {
    const report = await store.call.commissions.loadCommissionReport(selectPeriodPreset('month'));
    expect(report.summaries).toMatchObject([{ name: 'Joko', commissionTotal: 5000 }]);
  }
});
