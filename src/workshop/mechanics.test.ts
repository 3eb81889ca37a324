import { expect, test } from 'vitest';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';

test('whoever switches a mechanic off hears on which vehicles that one still works', async () => {
  const store = openWorkshop();
  const agus = addStaff(store, 'Agus', 'PETUGAS');
  const give = (plate: string, status: string) => {
    const order = addOrder(store, { status, details: { plate } });
    return addOrderLine(store, order, { staff_user_id: agus });
  };
  give('B 1', 'IN_PROGRESS');
  give('B 2', 'READY');
  addLineApproval(store, give('B 3', 'APPROVED'), 'DECLINED');
  addOrder(store, { assignee_user_id: agus, details: { plate: 'B 4' } });
  expect(await store.call.workshop.unfinishedWorkOf(agus)).toEqual(['B 1 (WO-1)', 'B 4 (WO-4)']);
});

test('a mechanic hears neither prices nor the whole number of a customer, and the counter tells who waits', async () => {
  const store = openWorkshop();
  const { workshop, serviceOrders } = store.call;
  const owner = store.context.session.userId;
  const customer_id = addCustomer(store, 'Siti', { phone: '0812-3456-7890' });
  const vehicleId = addVehicle(store, { customerId: customer_id });
  const order = addOrder(store, { customer_id, status: 'IN_PROGRESS', details: { vehicleId } });
  addOrderLine(store, order, { unit_price: 123_456 });
  workAs(store, addStaff(store, 'Agus', 'PETUGAS'));
  const heard = {
    finished: await serviceOrders.changeServiceOrderStatus(order, 'READY'),
    order: await workshop.loadServiceOrder(order),
    board: await workshop.loadWorkshopBoard(),
    paper: await workshop.loadJobCard(order),
    vehicle: await serviceOrders.vehicleServiceHistory(vehicleId),
    plate: await workshop.lookUpPlate('B 1234 XYZ'),
  };
  expect(JSON.stringify(heard)).not.toMatch(/123\.?456|3456-7890/);
  await expect(serviceOrders.sendPickupNotice(order)).rejects.toMatchObject({ code: 'FORBIDDEN' });

  workAs(store, owner);
  const untold = async () => (await workshop.loadWorkshopBoard()).ready.map(({ isUntold }) => isUntold);
  expect(await untold()).toEqual([true]);
  expect(await serviceOrders.sendPickupNotice(order)).toMatchObject({ text: expect.stringContaining('Rp123.456') });
  expect(await untold()).toEqual([false]);

  // Whoever finishes at the counter may tell the customer later, too.
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(await untold()).toEqual([true]);
  await serviceOrders.noteCustomerTold(order);
  expect(await untold()).toEqual([false]);
});
