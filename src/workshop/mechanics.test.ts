import { expect, test } from 'vitest';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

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
