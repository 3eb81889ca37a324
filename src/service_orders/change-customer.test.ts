import { beforeEach, expect, test } from 'vitest';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import { writeSetting } from '../core/settings.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';

let store: TestStore;
let vehicleId: string;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  vehicleId = addVehicle(store, {});
  order = addOrder(store, { status: 'READY', details: { vehicleId } });
  addOrderLine(store, order);
});

const balances = (...customers: string[]) => customers.map((id) => customerCreditBalance(store.database, id));

test('an order that began without a name gets one, with its deposit, and its customer may owe the rest', async () => {
  const { serviceOrders, workshop } = store.call;
  await serviceOrders.receiveDownPayment(order, { amount: 30_000, method: 'CASH' });
  expect(await serviceOrders.namelessOrders(vehicleId)).toMatchObject([{ id: order }]);
  const [budi, siti] = [addCustomer(store, 'Budi'), addCustomer(store, 'Siti')];
  await serviceOrders.changeOrderCustomer(order, budi);
  expect(balances(walkInCustomer.id, budi)).toEqual([0, 30_000]);
  expect(await serviceOrders.namelessOrders(vehicleId)).toEqual([]);
  expect((await workshop.lookUpPlate('B 1234 XYZ')).known?.vehicle.customer_id).toBe(budi);

  // It was the wrong one, and then the right one after all.
  for (const customer of [siti, budi, siti]) await serviceOrders.changeOrderCustomer(order, customer);
  expect(balances(walkInCustomer.id, budi, siti)).toEqual([0, 0, 30_000]);
  await serviceOrders.pickUpOrder(order, pickup(0, { allowPayLater: true }));
  expect(balances(siti)).toEqual([0]);
  expect((await workshop.loadServiceOrder(order)).money?.payment).toMatchObject({
    paidAmount: 30_000,
    dueAmount: 20_000,
  });
});

test('who turns out to own a new vehicle is known when it comes again, and who only pays for a later visit isn’t', async () => {
  const { serviceOrders, workshop } = store.call;
  const [typedAnew, known] = [addCustomer(store, 'Tono'), addCustomer(store, 'Tono')];
  const owner = async () => (await workshop.lookUpPlate('B 1234 XYZ')).known?.vehicle.customer_id;
  for (const customer of [typedAnew, known]) await serviceOrders.changeOrderCustomer(order, customer);
  expect(await owner()).toBe(known);
  await serviceOrders.changeOrderCustomer(
    addOrder(store, { customer_id: known, details: { vehicleId } }),
    addCustomer(store, 'Budi'),
  );
  expect(await owner()).toBe(known);
});

test('whoever a vehicle that is ready turns out to belong to has yet to be told', async () => {
  const { serviceOrders, workshop } = store.call;
  const untold = async () => (await workshop.loadWorkshopBoard()).ready.map(({ isUntold }) => isUntold);
  const [budi, siti] = ['0812-1111-1111', '0812-2222-2222'].map((phone) => addCustomer(store, phone, { phone }));
  await serviceOrders.changeOrderCustomer(order, String(budi));
  expect(await untold()).toEqual([true]);
  await serviceOrders.sendPickupNotice(order);
  expect(await untold()).toEqual([false]);
  // While there is no connection, a message waits for the wrong one.
  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  await serviceOrders.sendPickupNotice(order);
  await serviceOrders.changeOrderCustomer(order, String(siti));
  expect(await untold()).toEqual([true]);
  expect(await store.call.sync.loadMessageCounts()).toMatchObject({ pending: 0 });
});
