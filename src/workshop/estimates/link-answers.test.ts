import { beforeEach, expect, test, vi } from 'vitest';
import { addLineApproval, addOrder, addOrderLine } from '../../testing/test-orders.ts';
import { addOutlet } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { approvalNoticeText } from './link-answers.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-10T03:00:00Z');
  store = openWorkshop();
});

const answer = (line: string, decision: 'APPROVED' | 'DECLINED', at: string, customer_name: string | null = 'Siti') =>
  addLineApproval(store, line, decision, { channel: 'LINK', customer_name, at });
const announce = async () => {
  const newest = await store.call.workshop.newestLinkAnswer();
  const told = (await store.call.workshop.newLinkApprovalNotices()).map(approvalNoticeText);
  expect(newest !== null || told.length === 0).toBe(true);
  expect(await store.call.workshop.newestLinkAnswer()).toBeNull();
  return told;
};

test('each answer from the page is told once, with all that was sent with it', async () => {
  const order = addOrder(store);
  const [a = '', b = '', c = '', d = ''] = Array.from({ length: 5 }, () => addOrderLine(store, order));
  answer(a, 'APPROVED', '2026-03-10T02:00:00Z');
  answer(b, 'APPROVED', '2026-03-10T02:00:00Z');
  answer(c, 'DECLINED', '2026-03-10T02:00:00Z');
  addLineApproval(store, d, 'APPROVED');
  const elsewhere = addOrder(store, { location_id: addOutlet(store, 'Cimahi') });
  answer(addOrderLine(store, elsewhere), 'APPROVED', '2026-03-10T02:30:00Z');
  answer(addOrderLine(store, addOrder(store)), 'APPROVED', '2026-03-03T02:59:59Z');
  expect(await announce()).toEqual(['Siti menyetujui 2 dari 3 item (WO-1) · 1 item masih menunggu']);
  expect(await announce()).toEqual([]);
  answer(c, 'APPROVED', '2026-03-10T02:05:00Z', null);
  expect(await announce()).toEqual(['Pelanggan menyetujui 1 dari 1 item (WO-1) · 1 item masih menunggu']);
});
