import { expect, test } from 'vitest';
import { commissionRule } from '../testing/test-commissions.ts';
import { addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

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
