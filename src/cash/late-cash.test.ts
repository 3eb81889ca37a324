import { afterEach, beforeEach, expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { closeStores } from '../testing/open-stores.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { copyDevice, type TestStore } from '../testing/test-store.ts';
import { takePayment } from '../testing/test-takings.ts';
import { accountBalance, accountForPaymentMethod } from './cash-accounts.ts';
import { countedCashUpgrade } from './late-cash.ts';
import { listOpenShifts } from './mode-change.ts';

let devices: SyncedDevices;
let ani: Device;
let budi: Device;
beforeEach(async () => {
  devices = new SyncedDevices();
  ani = await devices.begin();
  budi = await devices.join();
});

afterEach(closeStores);

const inAccount = ({ store: { database } }: Device) =>
  accountBalance(database, accountForPaymentMethod(database, 'CASH'));

/** Who answers for how much that is missing, or too much. */
const answerable = ({ store: { database } }: Device) =>
  database.selectAll(
    `SELECT u.name, sum(iif(direction = 'IN', amount, -amount)) AS difference
     FROM account_transactions t LEFT JOIN users u ON u.id = t.user_id
     WHERE ref_type IN ('cash_count', 'shift_close') GROUP BY t.user_id HAVING difference <> 0 ORDER BY u.name`,
  );

test("a count holds, though an offline phone's sale of the time before it comes later; and nobody answers for that", async () => {
  await devices.on(ani, (store) => takePayment(store, { CASH: 100_000 }));
  await devices.meet();
  budi.isOnline = false;
  await devices.on(budi, (store) => takePayment(store, { CASH: 50_000 }));
  expect(await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(145_000, ''))).toMatchObject({ diff: 45_000 });
  // This one lies there beside what was counted.
  await devices.on(budi, (store) => takePayment(store, { CASH: 7000 }));
  await devices.meet();
  for (const device of devices.all) {
    expect(await device.store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 152_000 });
    expect(inAccount(device)).toBe(152_000);
    expect(answerable(device)).toEqual([{ name: null, difference: -5000 }]);
  }

  // What he takes now is still in his pocket when she counts, and 1000 are missing besides.
  budi.isOnline = false;
  await devices.on(budi, (store) => takePayment(store, { CASH: 20_000 }));
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(151_000, ''));
  await devices.meet();
  const missing = [
    { name: null, difference: -25_000 },
    { name: 'Ani', difference: -1000 },
  ];
  expect(devices.all.map(answerable)).toEqual([missing, missing]);
});

test('what the counting phone knew stays counted, and what is sold after the count it knows of is not, whatever the clocks say', async () => {
  budi.aheadMs = 600_000;
  await devices.on(budi, (store) => takePayment(store, { CASH: 50_000 }));
  await devices.meet();
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(50_000, ''));
  await devices.meet();
  budi.aheadMs = -3_600_000;
  await devices.on(budi, (store) => sell(store, [[addGoods(store, { sellPrice: 20_000 }), 1000]]));
  await devices.meet();
  expect(await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(70_000, ''))).toMatchObject({ diff: 0 });
  expect(devices.all.map(inAccount)).toEqual([70_000, 70_000]);
});

test('cash that moves after a count moves now, though the clock that counted was ahead', async () => {
  await devices.on(ani, (store) => takePayment(store, { CASH: 500_000 }));
  ani.aheadMs = 600_000;
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(500_000, ''));
  await devices.meet();
  await devices.on(budi, (store) => payExpense(store, { amount: 10_000 }));
  await devices.on(budi, (store) => {
    const customerId = addCustomer(store, 'Citra');
    const topUp = { customerId, number: 'topup-0001', productId: null, amount: 50_000, method: 'CASH' };
    return store.call.customers.topUpCustomerCredit(topUp);
  });
  await devices.on(budi, ({ call }) => call.finance.depositToCompanyCash(100_000, ''));
  await devices.meet();
  for (const device of devices.all) {
    expect(await device.store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 440_000 });
    expect(inAccount(device)).toBe(440_000);
  }
});

test('a phone that joins later finds the same, also when the account of the drawer comes after the debts paid into it', async () => {
  const { store } = ani;
  const debt = { receivableId: addReceivable(store, addCustomer(store, 'Citra')), amount: 40_000, note: '' };
  await devices.on(ani, ({ call }) => call.receivables.payReceivable({ ...debt, method: 'CASH' }));
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(40_000, ''));
  await devices.sync(ani);
  const account = accountForPaymentMethod(store.database, 'CASH');
  updateWhere(store.database, 'cash_accounts', { name: 'Laci depan' }, 'id = ?', [account]);
  await devices.sync(ani);
  devices.mostRows = 3;
  const joined = await devices.join();
  expect(await joined.store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 40_000 });
  expect(inAccount(joined)).toBe(40_000);
});

/** What counts have found, and who answers for it. */
const found = ({ store: { database } }: Device) =>
  database.selectAll("SELECT * FROM account_transactions WHERE ref_type IN ('cash_count', 'shift_close') ORDER BY id");

test('a phone that hears of counts before their drawer finds the same, though by its clock that was opened later', async () => {
  await devices.on(ani, (store) => takePayment(store, { CASH: 100_000 }));
  await devices.meet();
  for (const device of devices.all) Object.assign(device, { isOnline: false, aheadMs: -86_400_000 });
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(70_000, ''));
  await devices.on(budi, ({ call }) => call.cash.countDailyDrawer(90_000, ''));
  for (const device of devices.all) device.aheadMs = 0;
  await devices.meet();
  // On the next day the drawer is closed, and with that comes after its counts.
  devices.time += 86_400_000;
  await devices.on(ani, (store) => takePayment(store, { CASH: 1000 }));
  await devices.meet();
  devices.mostRows = 3;
  const joined = await devices.join();
  expect(found(ani)).toHaveLength(4);
  expect(found(joined)).toEqual(found(ani));
});

test('a shift that by its clock was over before a count leaves the same of that on all phones', async () => {
  const debt = { receivableId: addReceivable(ani.store, addCustomer(ani.store, 'Citra')), amount: 40_000, note: '' };
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(0, ''));
  await devices.on(ani, ({ call }) => call.receivables.payReceivable({ ...debt, method: 'CASH' }));
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(40_000, ''));
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  await devices.meet();
  ani.aheadMs = -86_400_000;
  await devices.on(ani, ({ call }) => call.cash.openShift(0));
  await devices.meet();
  await devices.on(ani, ({ call }) => call.cash.closeOwnShift(0, ''));
  await devices.meet();
  expect(found(ani)).toEqual(found(budi));
});

test('a phone with an earlier version, which corrects no count, neither spoils those of others nor its own', async () => {
  const old = await devices.join();
  const inDrawers = () => devices.all.map(inAccount);
  const leaveUncorrected = () =>
    writeSilently(old.store.database, () => {
      old.store.database.execute("DELETE FROM cash_movements WHERE reason LIKE '%(disesuaikan)'");
      old.store.database.execute("DELETE FROM account_transactions WHERE note LIKE '%(disesuaikan)'");
    });
  budi.isOnline = false;
  await devices.on(budi, (store) => takePayment(store, { CASH: 50_000 }));
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(50_000, ''));
  await devices.meet();
  leaveUncorrected();
  expect(inDrawers()).toEqual([50_000, 50_000, 100_000]);
  old.isOnline = false;
  await devices.on(old, ({ call }) => call.cash.countDailyDrawer(50_000, ''));
  old.store.database.execute(
    "UPDATE audit_logs SET after_json = json_remove(after_json, '$.known') WHERE action = 'CASH_COUNT' AND json_extract(after_json, '$.expected') = 100000",
  );
  await devices.meet();
  leaveUncorrected();
  expect(inDrawers()).toEqual([50_000, 50_000, 50_000]);
  // The update.
  old.store.database.execute('DELETE FROM mobile_meta WHERE key = ?', [countedCashUpgrade.key]);
  devices.goOnWith(old, copyDevice(old.store));
  expect(inDrawers()).toEqual([50_000, 50_000, 50_000]);
  expect(devices.all.map(answerable)).toEqual([answerable(ani), answerable(ani), answerable(ani)]);
});

test('what had left before the first drawer after shifts was opened explains its count, too', async () => {
  const { store } = ani;
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  await devices.on(ani, ({ call }) => call.cash.openShift(300_000));
  await devices.on(ani, ({ call }) => call.cash.closeOwnShift(300_000, ''));
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('NO_SHIFT'));
  const at = new Date(devices.time + 30_000).toISOString();
  devices.time += 3_600_000;
  await devices.on(ani, ({ call }) => call.cash.countDailyDrawer(280_000, ''));
  await devices.on(ani, () => payExpense(store, { amount: 20_000, at }));
  expect(await store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 280_000 });
  expect([inAccount(ani), answerable(ani)]).toEqual([280_000, []]);
});

test("a cashier's shift keeps what was signed, and what was heard of later stands beside it", async () => {
  const cashier = addStaff(ani.store, 'Budi', 'CASHIER');
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  await devices.meet();
  workAs(budi.store, cashier);
  const shift = await devices.on(budi, ({ call }) => call.cash.openShift(300_000));
  await devices.meet();
  budi.isOnline = false;
  const { id } = (await devices.on(ani, (store) => payExpense(store, { amount: 50_000, drawerId: shift?.id }))) as {
    id: string;
  };
  expect(await devices.on(budi, ({ call }) => call.cash.closeOwnShift(250_000, ''))).toMatchObject({
    cash_diff: -50_000,
  });
  await devices.meet();
  for (const device of devices.all) {
    expect(inAccount(device)).toBe(250_000);
    expect(answerable(device)).toEqual([]);
  }
  const { text } = await ani.store.call.cash.loadShiftRecap(String(shift?.id));
  expect(text).toMatch(/Selisih \(kurang\).*50\.000\n.*disesuaikan.*0\n/);
  // The money of a voided expense is back in somebody's hands only now.
  await devices.on(ani, ({ call }) => call.finance.voidExpense(id, 'Uang kembali'));
  await devices.meet();
  expect(devices.all.map(answerable)).toEqual([[], []]);
});

test.each([
  { paid: 0, countedByOwner: 310_000, countedByCashier: 300_000 },
  { paid: 10_000, countedByOwner: 280_000, countedByCashier: 340_000 },
])('a shift that two have closed has one end, for which one of them answers: %j', async (sums) => {
  const cashier = addStaff(ani.store, 'Budi', 'CASHIER');
  await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
  await devices.meet();
  workAs(budi.store, cashier);
  const { id } = (await devices.on(budi, ({ call }) => call.cash.openShift(300_000))) as { id: string };
  await devices.meet();
  ani.isOnline = false;
  await devices.on(budi, (store) => takePayment(store, { CASH: 50_000 }));
  await devices.sync(budi);
  if (sums.paid > 0) await devices.on(ani, (store) => payExpense(store, { amount: sums.paid, drawerId: id }));
  await devices.on(ani, ({ call }) => call.cash.closeShiftByOwner(id, sums.countedByOwner, ''));
  await devices.on(budi, ({ call }) => call.cash.closeOwnShift(sums.countedByCashier, ''));
  await devices.sync(budi);
  // Each hears of what was sold or paid first, and then of the other's count.
  devices.mostRows = 3;
  await devices.meet();
  expect(found(budi).length).toBeGreaterThan(1);
  expect(found(ani)).toEqual(found(budi));
});

test.each([
  { ahead: ['open', 'pay'] },
  { ahead: ['pay'] },
  { ahead: ['open', 'pay', 'close'] },
  { ahead: ['pay', 'close'] },
])(
  'a debt that was paid while the clock was ahead is in one shift, and no later one is short of it: %j',
  async ({ ahead }) => {
    const debt = {
      receivableId: addReceivable(ani.store, addCustomer(ani.store, 'Citra'), { amount: 100_000 }),
      note: '',
    };
    await devices.on(ani, ({ call }) => call.cash.changeCashMode('SHIFT'));
    const steps: Record<string, (store: TestStore) => unknown> = {
      open: ({ call }) => call.cash.openShift(100_000),
      pay: ({ call }) => call.receivables.payReceivable({ ...debt, amount: 100_000, method: 'CASH' }),
      close: ({ call }) => call.cash.closeOwnShift(200_000, ''),
    };
    for (const [name, step] of Object.entries(steps)) {
      ani.aheadMs = ahead.includes(name) ? 12 * 86_400_000 : 0;
      await devices.on(ani, step);
      await devices.meet();
    }
    ani.aheadMs = 0;
    for (const device of [ani, budi]) {
      devices.time += 86_400_000;
      await devices.on(device, ({ call }) => call.cash.openShift(200_000));
      await devices.on(device, ({ call }) => call.cash.closeOwnShift(200_000, ''));
      await devices.meet();
    }
    expect(devices.all.map(answerable)).toEqual([[], []]);
    const shifts = ani.store.database.selectAll('SELECT cash_diff FROM shifts WHERE counted_cash IS NOT NULL');
    expect(shifts).toEqual([{ cash_diff: 0 }, { cash_diff: 0 }, { cash_diff: 0 }]);
  },
);

/** `RUNS=200 FIRST=1000` looks further than every day's tests. */
const { RUNS: runs = 5, FIRST: first = 1 } = process.env;
const seeds = Array.from({ length: Number(runs) }, (_, run) => Number(first) + run);

test.each(seeds)('what phones apart have sold, paid and counted lies in the drawer: %i', async (seed) => {
  const random = seededRandom(seed);
  await devices.join();
  let cash = 0;
  let countedAt = 0;
  /** What left the drawer without a word. */
  const untold: { at: number; amount: number }[] = [];
  const noted: { id: string; amount: number; wasCounted: boolean }[] = [];

  const steps: ((device: Device) => Promise<unknown>)[] = [
    async (device) => {
      const amount = (1 + random(50)) * 1000;
      await devices.on(device, (store) => takePayment(store, { CASH: amount }));
      cash += amount;
    },
    async (device) => {
      const amount = (1 + random(20)) * 1000;
      const done = await devices.on(device, ({ call }) => call.cash.recordDrawerCash('OUT', amount, 'Beli lap'));
      if (done !== null) cash -= amount;
    },
    async () => {
      const amount = 1000;
      untold.push({ at: devices.time + 30_000, amount });
      cash -= amount;
      devices.time += 60_000;
    },
    async (device) => {
      const [paid] = untold.splice(0, 1);
      if (!paid) return;
      const { at, amount } = paid;
      const expense = await devices.on(device, (store) =>
        payExpense(store, { amount, at: new Date(at).toISOString() }),
      );
      if (expense) noted.push({ id: expense.id, amount, wasCounted: at < countedAt });
    },
    async (device) => {
      const [expense] = noted.splice(0, 1);
      if (!expense) return;
      const { id, amount, wasCounted } = expense;
      // Only who knows of the count can tell.
      await devices.meet();
      const done = await devices.on(device, ({ call }) => call.finance.voidExpense(id, 'Salah input').then(() => true));
      // What a count has missed stays missing.
      if (done && !wasCounted) cash += amount;
    },
    async (device) => {
      if (await devices.on(device, ({ call }) => call.cash.countDailyDrawer(cash, ''))) countedAt = devices.time;
    },
    async (device) => {
      device.isOnline = !device.isOnline;
    },
    async (device) => devices.sync(device),
    async () => {
      devices.time += random(12) * 3_600_000;
    },
  ];
  for (let step = 0; step < 60; step++) {
    const device = devices.all[random(devices.all.length)] as Device;
    await (steps[random(steps.length)] as (typeof steps)[number])(device);
  }
  await devices.meet();
  const missing = untold.filter(({ at }) => at > countedAt).reduce((sum, { amount }) => sum + amount, 0);
  for (const device of devices.all) {
    const { cashInDrawer } = await device.store.call.cash.loadDrawerToday();
    expect([cashInDrawer, inAccount(device)]).toEqual([cash + missing, cash + missing]);
  }
});

interface Drawer {
  shiftId: string | null;
  cash: number;
  openedAt: number;
  closedAt: number;
}

test.each(seeds)(
  'no cashier answers for what an owner takes and brings, whose phone may hear of their shifts later: %i',
  async (seed) => {
    const random = seededRandom(seed);
    const owner = ani;
    owner.aheadMs = (random(11) - 5) * 60_000;
    const counters = [budi, await devices.join()];
    const { database, call } = owner.store;
    await devices.on(owner, () => call.cash.answerFirstCashQuestion(1_000_000));
    const cashiersAt = new Map(
      counters.map((counter, index) => [
        counter,
        ['Cici', 'Dewi'].map((name) => addStaff(owner.store, `${name} ${index + 1}`, 'CASHIER')),
      ]),
    );
    const customer = addCustomer(owner.store, 'Tono');
    const bank = accountForPaymentMethod(database, 'TRANSFER');
    await devices.on(owner, () => call.cash.changeCashMode('SHIFT'));
    await devices.meet();

    // The shop in banknotes: the drawers of who is on duty, in the order in which they came, and a box between the shifts.
    const box: Drawer = { shiftId: null, cash: 1_000_000, openedAt: 0, closedAt: Number.NaN };
    const drawers: Drawer[] = [];
    const onDuty = new Map<Device, Drawer>();
    const isOpen = ({ closedAt }: Drawer) => closedAt === Number.POSITIVE_INFINITY;
    /** Where cash of a shift is by now: in the drawer that was opened after it was closed, and never in one beside it. */
    function drawerAfter(shiftId: string | null): Drawer {
      const named = drawers.find((drawer) => drawer.shiftId === shiftId);
      if (named && isOpen(named)) return named;
      return drawers.find((drawer) => isOpen(drawer) && drawer.openedAt > (named?.closedAt ?? 0)) ?? box;
    }

    /** Keeps away from the owner's work: what happens within minutes may land in the wrong shift, as clocks are a little wrong. */
    async function changeShift(counter: Device): Promise<void> {
      devices.time += 900_000;
      const drawer = onDuty.get(counter);
      if (drawer) {
        await devices.on(counter, (store) => store.call.cash.closeOwnShift(drawer.cash, ''));
        drawer.closedAt = devices.time;
        box.cash += drawer.cash;
        onDuty.delete(counter);
      } else {
        workAs(counter.store, oneOf(random, cashiersAt.get(counter) as string[]));
        const { cash } = box;
        const shift = await devices.on(counter, (store) => store.call.cash.openShift(cash));
        const opened = { shiftId: String(shift?.id), cash, openedAt: devices.time, closedAt: Number.POSITIVE_INFINITY };
        drawers.push(opened);
        onDuty.set(counter, opened);
        box.cash = 0;
      }
      devices.time += 900_000;
    }

    const sales: { id: string; shiftId: string | null; amount: number }[] = [];
    const expenses: { id: string; drawer: Drawer; amount: number }[] = [];
    async function sellSomething(counter: Device): Promise<void> {
      const drawer = onDuty.get(counter);
      if (!drawer) return;
      const amount = (1 + random(50)) * 1000;
      const id = String(await devices.on(counter, (store) => takePayment(store, { CASH: amount })));
      drawer.cash += amount;
      sales.push({ id, shiftId: drawer.shiftId, amount });
    }

    /** The owner takes cash from a drawer, or brings some there, of which that phone knows; or else from where it is. */
    async function moveCash(sign: 1 | -1, work: (amount: number, drawerId: string | null) => unknown): Promise<void> {
      await devices.sync(owner);
      const known = (await call.cash.loadDrawersInUse(null)).filter(({ wasTaken }) => !wasTaken);
      const drawerId = known.length > 0 ? oneOf(random, known).id : null;
      const drawer = drawerAfter(drawerId);
      const amount = sign < 0 ? Math.min(drawer.cash, (1 + random(50)) * 1000) : (1 + random(50)) * 1000;
      if (amount < 1 || (await devices.on(owner, () => work(amount, drawerId))) === null) return;
      drawer.cash += sign * amount;
    }
    const ownersWork = [
      () => moveCash(-1, (amount, drawerId) => call.finance.depositToCompanyCash(amount, '', drawerId)),
      () =>
        moveCash(1, (amount, toDrawerId) => {
          const accounts = { fromAccountId: bank, toAccountId: accountForPaymentMethod(database, 'CASH') };
          return call.finance.transferBetweenAccounts({ ...accounts, toDrawerId, amount, note: '' });
        }),
      () =>
        moveCash(1, (amount, drawerId) => {
          const receivableId = addReceivable(owner.store, customer, { amount });
          return call.receivables.payReceivable({ receivableId, amount, method: 'CASH', note: '', drawerId });
        }),
      () =>
        moveCash(-1, async (amount, drawerId) => {
          const { id } = await payExpense(owner.store, { amount, drawerId });
          expenses.push({ id, drawer: drawerAfter(drawerId), amount });
        }),
      async () => {
        const [expense] = expenses.splice(0, 1);
        const [inUse, another] = drawers.filter(isOpen);
        if (!expense || expense.drawer === box || another) return;
        await devices.meet();
        await devices.on(owner, () => call.finance.voidExpense(expense.id, 'Uang kembali'));
        (inUse ?? box).cash += expense.amount;
      },
      async () => {
        const wrong = await devices.on(owner, (store) => payExpense(store));
        await devices.on(owner, () => call.finance.voidExpense(String(wrong?.id), 'Salah input'));
      },
      async () => {
        const [sale] = sales.splice(random(sales.length), 1);
        if (!sale || drawerAfter(sale.shiftId).cash < sale.amount) return;
        const money = await devices.on(owner, () => call.sales.voidSale(sale.id, 'Salah input'));
        if (money) drawerAfter(sale.shiftId).cash -= sale.amount;
      },
    ];
    for (let step = 0; step < 60; step++) {
      const counter = oneOf(random, counters);
      const kind = random(10);
      if (kind < 2) await changeShift(counter);
      else if (kind < 4) await sellSomething(counter);
      else if (kind < 8) await oneOf(random, ownersWork)();
      else if (kind < 9) await devices.sync(oneOf(random, devices.all));
      else {
        const device = random(3) === 0 ? counter : owner;
        device.isOnline = !device.isOnline;
      }
    }
    await devices.meet();
    const open = drawers.filter(isOpen);
    const inShop = open.reduce((sum, { cash }) => sum + cash, box.cash);
    const inDrawers = open.map(({ shiftId, cash }) => [shiftId, cash]);
    for (const device of devices.all) {
      const shifts = listOpenShifts(device.store.database).map(({ shiftId, expectedCash }) => [shiftId, expectedCash]);
      expect([answerable(device), inAccount(device), shifts]).toEqual([[], inShop, inDrawers]);
    }
  },
);
