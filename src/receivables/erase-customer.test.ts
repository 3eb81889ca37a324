import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { allTables } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { keepErased } from '../customers/erased-customers.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addDebtContact, addReceivable } from '../testing/test-debts.ts';
import { intake } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { expectRefusals, sell, storedData } from '../testing/test-sales.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('a customer who owes nothing and is owed nothing can be forgotten, and the books keep their figures', async () => {
  const store = openWorkshop();
  const { call, database } = store;
  const { customers, receivables } = call;
  const secrets = { phone: '0812-3456-7890', email: 'siti@rahasia.id', address: 'Jl. Rahasia', notes: 'Rahasia' };
  const [siti, double] = [addCustomer(store, 'Siti Rahasia', secrets), addCustomer(store, 'Bu Rahasia')];
  await customers.topUpCustomerCredit({
    customerId: double,
    number: 'topup-0001',
    method: 'CASH',
    productId: null,
    amount: 50_000,
  });
  await customers.mergeWhenOnline(siti, double);
  addDebtContact(store, { customer_id: siti, nickname: 'Bu Rahasia', phone_last4: '7890' });
  const debt = addReceivable(store, siti, { amount: 10_000 });
  const order = intake({ plate: 'B 1 A', customerId: siti });
  await call.workshop.postVehicleIntake({ ...order, customerId: null });
  await call.serviceOrders.changeOrderCustomer(order.id, siti);
  writeSetting(database, 'whatsapp.relay', { enabled: true });
  addLineApproval(store, addOrderLine(store, order.id), 'APPROVED', { customer_name: 'Siti Rahasia' });
  await call.serviceOrders.changeServiceOrderStatus(order.id, 'IN_PROGRESS');
  await call.serviceOrders.changeServiceOrderStatus(order.id, 'READY');

  // Before the merge she has paid for a part that is still to come.
  const fetched = addOrder(store, { status: 'PICKED_UP', customer_id: double });
  const part = addOrderLine(store, fetched, { special_order: 1, part_owed: 1 });

  await expectRefusals(store, () => receivables.eraseCustomer(siti), [
    [
      'INVALID',
      'Piutang pelanggan ini belum lunas. Terima pembayarannya dulu, lalu hapus datanya.',
      () => receivables.payReceivable({ receivableId: debt, amount: 10_000, method: 'CASH', note: '' }),
    ],
    [
      'INVALID',
      'Saldo pelanggan ini masih Rp50.000. Habiskan dulu, lalu hapus datanya.',
      () =>
        sell(store, [[addGoods(store, { sellPrice: 50_000 }), 1000]], {
          customerId: siti,
          payments: [{ method: 'STORE_CREDIT', amount: 50_000 }],
        }),
    ],
    [
      'INVALID',
      'Pelanggan ini masih punya order yang berjalan. Selesaikan dulu, lalu hapus datanya.',
      () => call.workshop.cancelWorkshopOrder(order.id, { reason: 'Tidak jadi', refundMethod: null, approval: null }),
    ],
    [
      'INVALID',
      'Pelanggan ini masih menunggu part yang sudah dibayar. Selesaikan dulu, lalu hapus datanya.',
      () => call.workshop.markSpecialPartArrived(fetched, part),
    ],
  ]);
  const accounts = await call.cash.listCashAccounts();
  await receivables.eraseCustomer(siti);

  const left = storedData(store).filter(([table]) => table !== 'sync_outbox');
  expect(JSON.stringify(left)).not.toMatch(/rahasia|3456-?7890|"7890"/i);
  expect(await call.cash.listCashAccounts()).toEqual(accounts);
  expect(database.selectOne('SELECT plate, customer_id FROM vehicles')).toEqual({ plate: 'B 1 A', customer_id: null });
  // A phone that has not heard of it may have taken in her other motorcycle.
  await call.workshop.postVehicleIntake(intake({ plate: 'B 2 B', customerId: siti }));
});

test('no text of a record tells who the customer was, whatever another phone brings back', async () => {
  const store = openWorkshop();
  const ofTheShop = ['id', 'code', 'customer_group', 'tier', 'member_no', 'member_since', 'merged_into', 'flags_json'];
  const ofThePerson = Object.entries(allTables.customers.columns)
    .filter(([name, column]) => column.startsWith('TEXT') && !name.endsWith('_at') && !ofTheShop.includes(name))
    .map(([name]) => name);
  const siti = addCustomer(store, 'Siti', Object.fromEntries(ofThePerson.map((name) => [name, 'Rahasia'])));
  const left = () => {
    const record = store.database.selectOne('SELECT * FROM customers WHERE id = ?', [siti]) ?? {};
    return ofThePerson.filter((name) => record[name] === 'Rahasia');
  };
  await store.call.receivables.eraseCustomer(siti);
  expect(left()).toEqual([]);
  for (const name of ofThePerson) {
    updateWhere(store.database, 'customers', { [name]: 'Rahasia' }, 'id = ?', [siti]);
    keepErased(store.database);
    expect(left()).toEqual([]);
  }
});

test('a phone that had not heard of it brings nothing of an erased customer back', async () => {
  const devices = new SyncedDevices();
  const here = await devices.begin();
  const there = await devices.join();
  const siti = { name: 'Siti Rahasia', phone: '0812-3456-7890', address: 'Jl. Rahasia' };
  addCustomer(here.store, siti.name, { id: 'siti', phone: siti.phone });
  await devices.meet();
  there.isOnline = false;
  await devices.on(here, ({ call }) => call.receivables.eraseCustomer('siti'));
  await devices.on(there, ({ call }) => call.customers.updateCustomer('siti', { ...siti, notes: 'rahasia' }));
  await devices.meet();
  for (const { store } of devices.all) {
    const left = storedData(store).filter(([table]) => table !== 'sync_outbox');
    expect(JSON.stringify(left)).not.toMatch(/rahasia|3456-?7890|"7890"/i);
  }
});

test('nobody is forgotten through the debt page while money or a vehicle of theirs is here; debts stay in the books', async () => {
  const store = openWorkshop();
  const { receivables } = store.call;
  const siti = addCustomer(store, 'Siti');
  const contact = addDebtContact(store, { customer_id: siti });
  addReceivable(store, siti, { amount: 10_000 });
  const order = addOrder(store, { customer_id: siti, status: 'IN_PROGRESS' });
  const erase = () => receivables.eraseDebtContactData(contact, null);
  await expect(erase()).rejects.toThrow('masih punya order yang berjalan');
  store.database.execute("UPDATE service_orders SET status = 'PICKED_UP' WHERE id = ?", [order]);
  expect(await erase()).toBe(10_000);
});
