import { expect, test } from 'vitest';
import { commissionRule } from '../testing/test-commissions.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { commissionSaleItems } from './commission-lines.ts';

test('before an order is paid, the cashier reads with which lines somebody would earn a share, and nobody is named', async () => {
  const store = openWorkshop();
  const { call } = store;
  const order = addOrder(store, { status: 'READY' });
  const wash = addService(store, 'Cuci', 15_000);
  addOrderLine(store, order, { description: 'Cuci', variant_id: wash });
  addOrderLine(store, order, { description: 'Las' });
  addOrderLine(store, order, { description: 'Oli', variant_id: addGoods(store, { name: 'Oli' }) });
  addOrderLine(store, order, { description: 'Cek', unit_price: 0 });
  addOrderLine(store, order, { description: 'Nobody’s on purpose', no_mechanic: 1 });
  const unnamed = async () =>
    (await call.serviceOrders.loadPickupBill(order, { discount: null, useQuota: true })).withoutMechanic;
  const ruleFor = (staffUserId: string | null, value: number, targetId: string | null = null) =>
    call.commissions.saveCommissionRule(
      null,
      commissionRule({ staffUserId, value, ...(targetId && { scope: 'VARIANT', targetId }) }),
    );
  expect(await unnamed()).toEqual([]);
  const forJoko = await ruleFor(addStaff(store, 'Joko', 'PETUGAS'), 1000);
  expect(await unnamed()).toEqual(['Cuci', 'Las']);
  await call.commissions.deleteCommissionRule(forJoko);
  await ruleFor(null, 1000);
  await ruleFor(null, 0, wash);
  expect(await unnamed()).toEqual(['Las']);
  await call.workshop.saveWorkshopSettings({ commissionOnParts: true });
  expect(await unnamed()).toEqual(['Las', 'Oli']);
  store.database.execute("UPDATE service_orders SET kind = 'WARRANTY'");
  expect(await unnamed()).toEqual([]);
});

test('who does all of the work has fitted the parts, too, and earns with them where parts earn a share', async () => {
  const store = openWorkshop();
  const { call } = store;
  const [joko, budi] = [addStaff(store, 'Joko', 'PETUGAS'), addStaff(store, 'Budi', 'PETUGAS')];
  await call.commissions.saveCommissionRule(null, commissionRule());
  const [service, oil] = [addService(store, 'Servis', 50_000), addGoods(store, { name: 'Oli' })];
  const bringIn = () => {
    const order = addOrder(store, { status: 'READY' });
    addOrderLine(store, order, { variant_id: service, staff_user_id: joko });
    addOrderLine(store, order, { variant_id: oil, description: 'Oli', unit_price: 40_000 });
    return order;
  };
  const earned = () => commissionSaleItems(store.context, '2000', '2100', joko).map(({ commission }) => commission);
  await call.serviceOrders.pickUpOrder(bringIn(), pickup(90_000));
  expect(earned()).toEqual([5000]);

  await call.workshop.saveWorkshopSettings({ commissionOnParts: true });
  const order = bringIn();
  const ofBudi = addOrderLine(store, order, { staff_user_id: budi });
  const whoseOil = async () => {
    const { estimate } = await call.workshop.loadServiceOrder(order);
    const { withoutMechanic } = await call.serviceOrders.loadPickupBill(order, { discount: null, useQuota: true });
    return [estimate.lines[1]?.mechanicId, withoutMechanic];
  };
  expect(await whoseOil()).toEqual([null, ['Oli']]);
  await call.serviceOrders.changeOrderLines(order, { remove: [ofBudi] });
  expect(await whoseOil()).toEqual([joko, []]);
  await call.serviceOrders.pickUpOrder(order, pickup(90_000));
  expect(earned()).toEqual([5000, 5000, 4000]);
});
