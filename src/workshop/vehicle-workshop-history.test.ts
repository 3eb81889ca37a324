import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';

test('at check-in stands what is still open, what was done, and what was declined and never done since', async () => {
  const store = openWorkshop();
  const vehicleId = addVehicle(store, {});
  const visit = (month: number, status: string, work: Record<string, 'APPROVED' | 'DECLINED'>) => {
    const order = addOrder(store, { status, received_at: `2026-0${month}-01T03:00:00Z`, details: { vehicleId } });
    for (const [description, decision] of Object.entries(work)) {
      addLineApproval(store, addOrderLine(store, order, { description }), decision);
    }
    return order;
  };
  visit(1, 'PICKED_UP', { Oli: 'APPROVED', Rem: 'DECLINED', Ban: 'DECLINED', Aki: 'DECLINED' });
  visit(2, 'PICKED_UP', { Rem: 'APPROVED' });
  visit(3, 'CANCELLED', { Ban: 'APPROVED' });
  const open = visit(4, 'IN_PROGRESS', { Aki: 'APPROVED' });
  updateWhere(store.database, 'service_order_approvals', { reason: 'Tidak cocok' }, "decision = 'DECLINED'", []);

  const { known } = await store.call.workshop.lookUpPlate('B 1234 XYZ');
  expect(known?.history).toMatchObject({
    openOrders: [{ id: open, number: 'WO-4', status: 'IN_PROGRESS' }],
    lastVisit: { number: 'WO-2', services: 'Rem' },
  });
  expect(known?.history.declined.map(({ description, reason }) => [description, reason]).toSorted()).toEqual([
    ['Aki', 'Tidak cocok'],
    ['Ban', 'Tidak cocok'],
  ]);
});
