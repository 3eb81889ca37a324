import { beforeEach, expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { updateWhere } from '../core/database/rows.ts';
import { nowIso } from '../core/time.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { importFile } from '../testing/test-imports.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { addStaff } from '../testing/test-staff.ts';
import { type TestStore, testPin } from '../testing/test-store.ts';

let devices: SyncedDevices;
let ani: Device;
/** Five minutes behind. */
let budi: Device;
beforeEach(async () => {
  devices = new SyncedDevices();
  ani = await devices.begin();
  budi = await devices.join(-5 * 60_000);
});

/** Something that happens on the first phone, and of which both hear before they lose their connection. */
async function known<Result>(work: (store: TestStore) => Result): Promise<Awaited<Result>> {
  const result = await devices.on(ani, work);
  await devices.meet();
  for (const device of devices.all) device.isOnline = false;
  return result as Awaited<Result>;
}

/** Both do the same, and hear of each other afterwards. */
async function bothDo(work: (store: TestStore) => unknown): Promise<void> {
  for (const device of devices.all) expect(await devices.on(device, work)).not.toBeNull();
  await devices.meet();
}

const onBoth = (look: (store: TestStore) => unknown) => devices.all.map(({ store }) => look(store));
const cash = ({ database }: TestStore) => accountBalance(database, accountForPaymentMethod(database, 'CASH'));
const rows = (sql: string) => (store: TestStore) => store.database.selectAll(sql);

test('what is missing in a drawer is missing once, though two people count it', async () => {
  await known(({ call }) => call.cash.recordDrawerCash('IN', 100_000, 'Modal'));
  await bothDo(({ call }) => call.cash.countDailyDrawer(90_000, ''));
  expect(onBoth(cash)).toEqual([90_000, 90_000]);
  await bothDo(({ call }) => call.cash.countDailyDrawer(80_000, ''));
  expect(onBoth(cash)).toEqual([80_000, 80_000]);
});

test('what a file brings along is there once, though two phones read it', async () => {
  const file = 'nama;telepon;poin;deposit;piutang\nBudi;08123456789;120;50000;75000\n';
  await bothDo((store) => importFile(store, 'customers', file));
  const balances = `SELECT points, (SELECT sum(amount) FROM customer_credits) AS deposit,
    (SELECT sum(amount) FROM receivables) AS debt FROM customers WHERE merged_into IS NULL`;
  const budisOwn = [{ points: 120, deposit: 50_000, debt: 75_000 }];
  expect(onBoth(rows(balances))).toEqual([budisOwn, budisOwn]);

  for (const device of devices.all) device.isOnline = false;
  await bothDo((store) => importFile(store, 'products', 'nama;jenis;harga jual;stok awal\nBusi;part;20000;5\n'));
  const stock = [{ name: 'Busi', milli: 5000 }];
  const goods = `SELECT i.name, on_hand_milli AS milli FROM items i JOIN item_variants v ON v.item_id = i.id
    JOIN stock_levels ON variant_id = v.id`;
  expect(onBoth(rows(goods))).toEqual([stock, stock]);
});

test('what is due once is paid once, though two phones note it', async () => {
  const { receivableId, payableId, staffUserId, accountId } = await known(async (store) => {
    const { database, call } = store;
    await call.cash.recordDrawerCash('IN', 100_000, 'Modal');
    const goods = [{ variantId: addGoods(store, {}), qtyMilli: 1000, unitCost: 50_000 }];
    const receipt = delivery(store, addSupplier(store), goods, { paymentType: 'CREDIT', accountId: null });
    await call.purchasing.postGoodsReceipt(receipt);
    return {
      receivableId: addReceivable(store, addCustomer(store, 'Tono'), { amount: 20_000 }),
      payableId: database.selectOne('SELECT id FROM payables')?.id as string,
      staffUserId: addStaff(store, 'Joko', 'PETUGAS'),
      accountId: accountForPaymentMethod(database, 'CASH'),
    };
  });
  const [periodFrom, periodTo] = ['2026-02-01T00:00:00.000Z', '2026-02-28T00:00:00.000Z'];
  await bothDo(async ({ call }) => {
    await call.receivables.payReceivable({ receivableId, amount: 20_000, method: 'CASH', note: '' });
    await call.purchasing.recordPayablePayment({ payableId, accountId, amount: 50_000, note: '' });
    return call.commissions.payCommission({ staffUserId, periodFrom, periodTo, accountId, amount: 10_000, note: '' });
  });
  expect(onBoth(cash)).toEqual([60_000, 60_000]);
  expect(await budi.store.call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 60_000 });
});

test('a commission that one phone has paid and taken back stays void, though the other notes the same payment', async () => {
  const payment = await known(async (store) => {
    await store.call.cash.recordDrawerCash('IN', 100_000, 'Modal');
    const staffUserId = addStaff(store, 'Joko', 'PETUGAS');
    const accountId = accountForPaymentMethod(store.database, 'CASH');
    const period = { periodFrom: '2026-02-01T00:00:00.000Z', periodTo: '2026-02-28T00:00:00.000Z' };
    return { ...period, staffUserId, accountId, amount: 10_000, note: '' };
  });
  const pay = ({ call }: TestStore) => call.commissions.payCommission(payment);
  const payout = await devices.on(ani, pay);
  await devices.on(ani, ({ call }) => call.commissions.voidCommissionPayout(String(payout?.payoutId), 'Salah'));
  devices.time += 3_600_000;
  await devices.on(budi, pay);
  await devices.meet();
  expect(onBoth(cash)).toEqual([100_000, 100_000]);
  const voided = [{ payouts: 1, expenses: 1 }];
  const voids = `SELECT (SELECT count(voided_at) FROM commission_payouts) AS payouts, count(voided_at) AS expenses
    FROM expenses`;
  expect(onBoth(rows(voids))).toEqual([voided, voided]);
});

test('a part has one opening stock', async () => {
  const itemId = await known((store) => {
    addGoods(store, { name: 'Busi', sellPrice: 20_000 });
    return store.database.selectOne("SELECT id FROM items WHERE name = 'Busi'")?.id as string;
  });
  await bothDo(async ({ call }) => {
    const { form } = await call.catalog.loadProductEditor(itemId, false);
    await call.catalog.saveProductForm({ ...form, initialStock: '5' });
    return true;
  });
  const stock = [{ on_hand_milli: 5000 }];
  expect(onBoth(rows('SELECT on_hand_milli FROM stock_levels'))).toEqual([stock, stock]);
});

test('who counts on after a stock count was posted elsewhere has the last word', async () => {
  const { id, lineId } = await known(async (store) => {
    addGoods(store, { initialStockMilli: 10_000 });
    const opname = await store.call.inventory.createStockOpname({
      scope: 'ALL',
      categoryId: null,
      variantIds: [],
      note: '',
    });
    return { id: opname.id, lineId: store.database.selectOne('SELECT id FROM stock_opname_items')?.id as string };
  });
  const count = (countedMilli: number) => (store: TestStore) =>
    store.call.inventory.saveOpnameCounts(id, [{ lineId, countedMilli }]);
  const post = ({ call }: TestStore) => call.inventory.postStockOpname(id);
  await devices.on(ani, count(8000));
  await devices.on(ani, post);
  devices.time += 3_600_000;
  await devices.on(budi, count(7000));
  await devices.meet();
  await devices.on(budi, post);
  await devices.meet();
  const stock = [{ on_hand_milli: 7000 }];
  expect(onBoth(rows('SELECT on_hand_milli FROM stock_levels'))).toEqual([stock, stock]);
});

test('a customer pays once for work that two phones have split, and for what both have found', async () => {
  const { orderId, lineId } = await known(async (store) => {
    const orderId = addOrder(store, { status: 'IN_PROGRESS' });
    const lineId = addOrderLine(store, orderId);
    await store.call.workshop.saveInspectionGrades(orderId, [{ pointKey: 'tires', grade: 'URGENT', note: null }]);
    return { orderId, lineId };
  });
  await bothDo(async ({ call }) => {
    await call.workshop.splitLine(orderId, lineId, null);
    return call.workshop.findingsToEstimate(orderId);
  });
  const lines = [{ qty: 500 }, { qty: 500 }, { qty: 1000 }];
  expect(onBoth(rows('SELECT qty_milli AS qty FROM service_order_lines ORDER BY qty'))).toEqual([lines, lines]);
});

/** An order of somebody without a name, for which 30,000 of 50,000 are paid. */
const orderWithDeposit = async (store: TestStore) => {
  const id = addOrder(store, { status: 'READY' });
  addOrderLine(store, id);
  await store.call.serviceOrders.receiveDownPayment(id, { amount: 30_000, method: 'CASH' });
  return id;
};
const cancel = (id: string) => (store: TestStore) =>
  store.call.workshop.cancelWorkshopOrder(id, { reason: 'Tidak jadi', refundMethod: 'CASH', approval: null });
const pickUp = (id: string) => (store: TestStore) => store.call.serviceOrders.pickUpOrder(id, pickup(20_000));

test('an order that two phones cancel gives its deposit back once', async () => {
  const id = await known(orderWithDeposit);
  await bothDo(cancel(id));
  expect(onBoth(cash)).toEqual([0, 0]);
});

test('a deposit that was spent twice isn’t missing to the next customer without a name', async () => {
  const id = await known(orderWithDeposit);
  await devices.on(ani, pickUp(id));
  await devices.on(budi, cancel(id));
  await devices.meet();
  const next = await known(orderWithDeposit);
  expect(await devices.on(ani, pickUp(next))).toMatchObject({ sale: { grandTotal: 50_000, dueAmount: 0 } });
});

test('who was switched off stays so, whatever is changed about them on a phone that hasn’t heard', async () => {
  const people = await known((store) => ['Cici', 'Dodi'].map((name) => addStaff(store, name, 'CASHIER')));
  const [, dodi] = people as [string, string];
  await devices.on(ani, ({ database }) =>
    updateWhere(database, 'users', { active: false, updated_at: nowIso() }, "username <> 'ani'", []),
  );
  devices.time += 3_600_000;
  const change = devices.on(budi, async ({ call }) => {
    const { values } = await call.staff.loadStaffFormState(dodi);
    const roleId = String(values.roleId);
    await call.staff.updateStaff(dodi, { ...values, roleId, locationIds: null, name: 'Dodi S', newPin: null });
    await call.staff.signIn('cici', testPin);
    await call.staff.changeOwnPin(testPin, '7391');
  });
  expect(await change).not.toBeNull();
  await devices.meet();
  const active = [{ username: 'ani' }];
  expect(onBoth(rows('SELECT username FROM users WHERE active = 1'))).toEqual([active, active]);
});
