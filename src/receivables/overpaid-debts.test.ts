import { expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import { type Device, SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { copyDevice, openWorkshop, type TestStore } from '../testing/test-store.ts';

type Work = (store: TestStore, sale: TestSale) => unknown;

const pay =
  (amount: number): Work =>
  ({ call, database }) => {
    const { id } = database.selectOne('SELECT id FROM receivables') as { id: string };
    return call.receivables.payReceivable({ receivableId: id, amount, method: 'CASH', note: '' });
  };
const takeGoodsBack =
  (pieces: number): Work =>
  (store, sale) =>
    takeBack(store, sale, { 0: pieces * 1000 });
const voidSale: Work = ({ call }, { saleId }) => call.sales.voidSale(saleId, 'Salah input');

// Two pieces for Rp50.000 each, of which nothing was paid at once.
test.each<[what: string, onOne: Work[], onOther: Work[], debt: number, balance: number]>([
  ['both take a payment', [pay(60_000)], [pay(100_000)], 0, 60_000],
  ['both take a part that leaves a rest', [pay(30_000)], [pay(50_000)], 20_000, 0],
  ['one takes the money, the other the goods', [pay(100_000)], [takeGoodsBack(2)], 0, 100_000],
  ['one takes a part of each', [pay(70_000)], [takeGoodsBack(1), pay(50_000)], 0, 70_000],
  ['one voids the sale', [pay(40_000), pay(60_000)], [voidSale], 0, 100_000],
])('what a customer pays is their debt or their balance: %s', async (_, onOne, onOther, debt, balance) => {
  const devices = new SyncedDevices();
  const first = await devices.begin();
  const oil = addGoods(first.store, { sellPrice: 50_000 });
  const tono = addCustomer(first.store, 'Tono');
  const sale = (await devices.on(first, (store) =>
    sell(store, [[oil, 2000]], { customerId: tono, payments: [] }),
  )) as TestSale;
  await devices.sync(first);
  const second = await devices.join();
  for (const device of devices.all) device.isOnline = false;
  for (const work of onOne) await devices.on(first, (store) => work(store, sale));
  for (const work of onOther) await devices.on(second, (store) => work(store, sale));
  await devices.meet();
  await devices.join();

  const figures = ({ store: { database } }: Device) => ({
    debt: database.selectOne(
      "SELECT coalesce(sum(amount - paid_amount), 0) AS debt FROM receivables WHERE status = 'OPEN'",
    ),
    balance: customerCreditBalance(database, tono),
  });
  for (const device of devices.all) expect(figures(device)).toEqual({ debt: { debt }, balance });
  const { database } = first.store;
  const paid = accountBalance(database, accountForPaymentMethod(database, 'CASH'));
  const { kept } = database.selectOne(
    "SELECT total(grand_total - refunded_total) AS kept FROM sales WHERE status = 'COMPLETED'",
  ) as { kept: number };
  expect(paid).toBe(kept - debt + balance);
});

test('what customers have lost in an older version comes back to them', () => {
  const store = openWorkshop();
  const tono = addCustomer(store, 'Tono');
  addReceivable(store, tono, { amount: 100_000, paid_amount: 160_000, status: 'PAID' });
  addReceivable(store, tono, { paid_amount: 40_000 });
  store.database.execute("DELETE FROM mobile_meta WHERE key = 'upgrade_overpaid_debts'");
  expect(customerCreditBalance(copyDevice(store).database, tono)).toBe(60_000);
});
