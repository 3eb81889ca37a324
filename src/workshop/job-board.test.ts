import { beforeEach, expect, test, vi } from 'vitest';
import { saveWorkshopSettings } from '../store/workshop-settings.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { type BoardCard, boardCards, type WorkshopBoard } from './workshop-board.ts';

let store: TestStore;
beforeEach(() => {
  // Ten in the morning in Jakarta.
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
});

const numbers = (cards: readonly BoardCard[]) => cards.map(({ number }) => number);
const columns = (board: WorkshopBoard) =>
  Object.fromEntries(Object.entries(board).map(([column, cards]) => [column, numbers(cards)]));

test('each vehicle that is here stands in the column of its status, what came first on top', async () => {
  const add = (number: string, status: string, hour: number, change = {}) =>
    addOrder(store, { number, status, received_at: `2026-01-05T0${hour}:00:00.000Z`, ...change });
  add('second', 'ESTIMATE', 2);
  add('first', 'APPROVED', 1, { promised_at: '2026-01-09T00:00:00.000Z' });
  add('third', 'RECEIVED', 3, { promised_at: '2026-01-06T00:00:00.000Z' });
  add('claim', 'IN_PROGRESS', 1, { kind: 'WARRANTY' });
  add('parts', 'WAITING_PARTS', 1);
  add('ready', 'READY', 1);
  add('gone', 'PICKED_UP', 1);
  add('given up', 'CANCELLED', 1);
  const board = await store.call.workshop.loadWorkshopBoard();
  expect(columns(board)).toEqual({
    queued: ['first', 'second', 'third'],
    inProgress: ['claim'],
    waitingForParts: ['parts'],
    ready: ['ready'],
  });
  expect(board.queued.map(({ queuePosition }) => queuePosition)).toEqual([0, 1, 2]);
  expect(boardCards(board).filter(({ queuePosition }) => queuePosition !== null)).toHaveLength(3);
});

test('a card tells what is to be done, by whom, and what the customer or the counter still owes an answer to', async () => {
  const [budi, joko] = [addStaff(store, 'Budi', 'PETUGAS'), addStaff(store, 'Joko', 'PETUGAS')];
  const id = addOrder(store, { received_at: '2026-01-04T16:59:00.000Z' });
  addOrderLine(store, id, { description: 'Ganti oli', staff_user_id: budi });
  addOrderLine(store, id, { description: 'Ganti busi', staff_user_id: joko });
  addOrderLine(store, id, { description: 'Cek rem', staff_user_id: budi, unit_price: 0 });
  addOrderLine(store, id, { description: 'Rantai kendur', unit_price: 0, needs_price: true });
  const declined = addOrderLine(store, id, {
    description: 'Cat ulang',
    staff_user_id: addStaff(store, 'Cici', 'PETUGAS'),
  });
  addLineApproval(store, declined, 'DECLINED');
  const [card] = boardCards(await store.call.workshop.loadWorkshopBoard());
  expect(card).toMatchObject({
    lineSummary: 'Ganti oli, Ganti busi, Cek rem, Rantai kendur',
    staffNames: ['Budi', 'Joko'],
    awaitingApprovalCount: 2,
    needsPriceCount: 1,
    // It came late yesterday.
    daysIn: 1,
  });
});

test('mechanics see their own jobs until they ask for all', async () => {
  const budi = addStaff(store, 'Budi', 'PETUGAS');
  addOrder(store, { number: 'given to Budi', assignee_user_id: budi });
  addOrderLine(store, addOrder(store, { number: 'shared' }), { staff_user_id: budi });
  addOrderLine(store, addOrder(store, { number: 'of somebody else' }));
  addOrder(store, { number: 'done', status: 'READY', assignee_user_id: budi });
  workAs(store, budi);
  const jobs = async (showAll: boolean) => numbers(boardCards(await store.call.workshop.loadMyBoard(showAll)));
  expect(await jobs(false)).toEqual(['given to Budi', 'shared']);
  expect(await store.call.workshop.loadMyBoard(false)).toMatchObject({ unassignedCount: 1 });
  expect(await jobs(true)).toEqual(['given to Budi', 'shared', 'of somebody else']);
});

test('the lifts stand in their order, one that is gone as long as it has a vehicle, and what needs none comes last', async () => {
  saveWorkshopSettings(store.context, { bays: 3 });
  const add = (number: string, bay: string | null, received_at: string) =>
    addOrder(store, { number, received_at, details: { bay } });
  add('later', 'Lift 2', '2026-01-05T02:00:00.000Z');
  add('earlier', 'Lift 2', '2026-01-05T01:00:00.000Z');
  add('outside', null, '2026-01-05T01:00:00.000Z');
  add('on an old lift', 'Lift 5', '2026-01-05T01:00:00.000Z');
  const groups = await store.call.workshop.groupOrdersByBay();
  expect(groups.map(({ name, cards }) => [name, ...numbers(cards)])).toEqual([
    ['Lift 1'],
    ['Lift 2', 'earlier', 'later'],
    ['Lift 3'],
    ['Lift 5', 'on an old lift'],
    ['Tanpa lift', 'outside'],
  ]);
});
