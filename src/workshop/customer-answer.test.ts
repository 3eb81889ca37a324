import { beforeEach, expect, test, vi } from 'vitest';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { boardCards } from './workshop-board.ts';

let store: TestStore;
let order: string;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  order = addOrder(store, { status: 'ESTIMATE' });
});

/** As the server hears it from the page of the order, a minute later. */
function answer(line: string, decision: 'APPROVED' | 'DECLINED'): void {
  vi.setSystemTime(Date.now() + 60_000);
  addLineApproval(store, line, decision, { channel: 'LINK', at: new Date().toISOString() });
}

/** What the card of the order says, and its own page. */
async function told(): Promise<string | null | undefined> {
  const [card] = boardCards(await store.call.workshop.loadWorkshopBoard());
  expect((await store.call.workshop.loadServiceOrder(order)).estimate.answer).toBe(card?.answer);
  return card?.answer;
}

test('an order says what its customer has answered until somebody goes on with it', async () => {
  const [oil, tyre] = [addOrderLine(store, order), addOrderLine(store, order)];
  workAs(store, addStaff(store, 'Agus', 'PETUGAS'));
  const moveOn = (status: 'IN_PROGRESS' | 'READY') => store.call.serviceOrders.changeServiceOrderStatus(order, status);
  expect(await told()).toBeNull();
  answer(oil, 'APPROVED');
  expect(await told()).toBe('Pelanggan sudah menjawab: 1 setuju');
  await expect(moveOn('IN_PROGRESS')).rejects.toThrow('Status tidak dapat diubah');
  answer(tyre, 'DECLINED');
  expect(await told()).toBe('Pelanggan sudah menjawab: 1 setuju, 1 tolak. Kerjakan yang disetujui saja.');
  await moveOn('IN_PROGRESS');
  expect(await told()).toBeNull();
  answer(addOrderLine(store, order), 'APPROVED');
  expect(await told()).toBe('Pelanggan sudah menjawab: 1 setuju. Boleh dikerjakan.');
  await moveOn('READY');
  expect(await told()).toBeNull();
});

test('who wants nothing of it is spoken to', async () => {
  answer(addOrderLine(store, order), 'DECLINED');
  expect(await told()).toBe('Pelanggan sudah menjawab: 1 tolak. Hubungi pelanggan atau batalkan order.');
});
