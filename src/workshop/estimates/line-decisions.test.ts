import { beforeEach, expect, test } from 'vitest';
import { updateWhere } from '../../core/database/rows.ts';
import { nowIso } from '../../core/time.ts';
import { billableServiceOrderLines } from '../../service_orders/bill/billable-lines.ts';
import { latestApprovalsByLine, standingAnswers } from '../../service_orders/line-approvals.ts';
import { getServiceOrderRow } from '../../service_orders/order-records.ts';
import { addLineApproval, addOrder, addOrderLine } from '../../testing/test-orders.ts';
import { expectRefusals, storedData } from '../../testing/test-sales.ts';
import { addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore, testPin } from '../../testing/test-store.ts';
import type { AnswerChannel, LineDecision } from './line-decisions.ts';

let store: TestStore;
let order: string;
let oil: string;
let brakes: string;
beforeEach(() => {
  store = openWorkshop();
  order = addOrder(store, { details: { estimateRev: 3 } });
  oil = addOrderLine(store, order, { description: 'Oli' });
  brakes = addOrderLine(store, order, { description: 'Rem' });
});

const record = (
  ...args: Parameters<typeof store.call.workshop.recordLineDecisions> extends [string, ...infer Rest] ? Rest : never
) => store.call.workshop.recordLineDecisions(order, ...args);
const decisions = () => {
  const latest = latestApprovalsByLine(standingAnswers(store.database, order));
  return [oil, brakes].map((line) => latest.get(line)?.decision);
};
const rows = () =>
  store.database.selectAll(
    'SELECT line_id, decision, channel, estimate_rev, reason FROM service_order_approvals ORDER BY rowid',
  );
const notes = () =>
  store.database
    .selectAll<{ note: string }>('SELECT note FROM service_order_events ORDER BY rowid')
    .map(({ note }) => note);

test('decisions make a history in which the newest counts, and only what is new is written', async () => {
  await record(
    [
      { lineId: oil, decision: 'APPROVED' },
      { lineId: brakes, decision: 'DECLINED' },
    ],
    'PHONE',
  );
  const before = storedData(store);
  await record([{ lineId: oil, decision: 'APPROVED' }], 'IN_STORE');
  expect(storedData(store)).toEqual(before);

  const both = [oil, brakes].map((lineId) => ({ lineId, decision: 'APPROVED' as const }));
  await record(both, 'IN_STORE', { reason: ' jadi ' });
  expect(decisions()).toEqual(['APPROVED', 'APPROVED']);
  expect(rows()).toEqual([
    { line_id: oil, decision: 'APPROVED', channel: 'PHONE', estimate_rev: 3, reason: null },
    { line_id: brakes, decision: 'DECLINED', channel: 'PHONE', estimate_rev: 3, reason: null },
    { line_id: brakes, decision: 'APPROVED', channel: 'IN_STORE', estimate_rev: 3, reason: 'jadi' },
  ]);
  expect(notes()).toEqual([
    'Keputusan pelanggan (telepon): 1 setuju, 1 tolak',
    'Keputusan pelanggan (di tempat): 1 setuju, 0 tolak',
  ]);
  const audit = store.database.selectOne(
    "SELECT after_json, note FROM audit_logs WHERE action = 'APPROVAL' ORDER BY rowid DESC",
  );
  expect(audit).toEqual({
    after_json: JSON.stringify({ channel: 'IN_STORE', decisions: both, estimateRev: 3 }),
    note: 'jadi',
  });
});

test('what the customer answered on the page changes only with a reason and a supervisor', async () => {
  addLineApproval(store, oil, 'APPROVED', { channel: 'LINK' });
  addStaff(store, 'Sri', 'SUPERVISOR');
  workAs(store, addStaff(store, 'Kiki', 'CASHIER'));
  const change = { reason: 'ya', approval: null as { username: string; pin: string } | null };
  const decline = () => record([{ lineId: oil, decision: 'DECLINED' }], 'IN_STORE', change);
  // It was theirs at any price.
  await store.call.serviceOrders.changeOrderLines(order, { change: [{ id: oil, qtyMilli: 2000 }] });
  await expectRefusals(store, decline, [
    ['INVALID', 'Tulis alasan mengubah keputusan "Oli"', () => Object.assign(change, { reason: 'mahal' })],
    [
      'APPROVAL_REQUIRED',
      'Tindakan ini memerlukan otorisasi supervisor',
      () => Object.assign(change, { approval: { username: 'sri', pin: testPin } }),
    ],
  ]);
  await decline();
  expect(decisions()).toEqual(['DECLINED', undefined]);
});

test('who refused a higher price in the middle of the work can stay with the one that they had agreed to', async () => {
  const { call, database } = store;
  const agree = (total: number) =>
    record([{ lineId: brakes, decision: 'APPROVED', total }], 'PHONE', { reason: 'Sudah' });
  const change = (unitPrice: number, qtyMilli = 1000) =>
    call.serviceOrders.changeOrderLines(order, { change: [{ id: brakes, unitPrice, qtyMilli }] });
  const refuse = (unit_price: number, qty_milli = 1000) =>
    addLineApproval(store, brakes, 'DECLINED', { channel: 'LINK', unit_price, qty_milli });
  await change(250_000);
  await record([{ lineId: brakes, decision: 'APPROVED' }], 'IN_STORE');
  updateWhere(database, 'service_orders', { status: 'READY', ready_at: nowIso() }, 'id = ?', [order]);
  await change(450_000, 2000);
  refuse(450_000, 2000);
  const refused = async () =>
    (await call.serviceOrders.loadPickupBill(order, { discount: null, useQuota: true })).refused;
  expect(await refused()).toEqual(['Rem ditolak. Sebelumnya setuju Rp250.000.']);
  await expect(change(1000)).rejects.toThrow('sudah diputuskan pelanggan');
  await expect(agree(200_000)).rejects.toThrow('Harga "Rem" baru saja berubah');
  await agree(250_000);
  const billed = () => billableServiceOrderLines(database, getServiceOrderRow(database, order)).lines;
  expect(billed()).toMatchObject([{ id: brakes, unit_price: 250_000, qty_milli: 1000 }]);
  // That brings it onto the bill again, and takes no discount.
  expect(notes().filter((note) => note.startsWith('Keluar dari tagihan'))).toEqual([]);
  expect(await refused()).toEqual([]);

  // It gets dearer once more, and this time she agrees after all.
  await change(300_000);
  refuse(300_000);
  await agree(300_000);
  expect(billed()).toMatchObject([{ id: brakes, unit_price: 300_000 }]);
});

test('who was never asked pays for what was done by then, also once the vehicle goes back to work', async () => {
  const { serviceOrders, workshop } = store.call;
  updateWhere(store.database, 'service_orders', { status: 'IN_PROGRESS' }, 'id = ?', [order]);
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  const estimate = async () => (await workshop.loadServiceOrder(order)).estimate;
  // Somebody was too quick.
  expect((await estimate()).question).toMatchObject({ awaiting: [oil, brakes], wasAnswered: false });
  await serviceOrders.changeServiceOrderStatus(order, 'READY');
  await serviceOrders.changeOrderLines(order, { change: [{ id: brakes, qtyMilli: 2000 }] });
  await serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
  expect((await estimate()).question?.awaiting).toEqual([brakes]);
  // They were asked before that became two.
  const yes = { lineId: brakes, decision: 'APPROVED', total: 50_000 } as const;
  await expect(record([yes], 'IN_STORE')).rejects.toThrow('Harga "Rem" baru saja berubah');
  await record([{ lineId: brakes, decision: 'DECLINED' }], 'PHONE');
  expect(decisions()).toEqual(['APPROVED', 'DECLINED']);
  expect(notes()).toContain('Keputusan pelanggan (telepon): 0 setuju, 1 tolak');
  // Of the two, one was done.
  expect((await estimate()).lines.map(({ formerTotal }) => formerTotal)).toEqual([null, 50_000]);
});

test('nothing is decided about what has no price, costs nothing or is settled', async () => {
  const attempt = { lineId: 'gone' };
  const set = (change: Parameters<typeof addOrderLine>[2]) =>
    updateWhere(store.database, 'service_order_lines', change ?? {}, 'id = ?', [oil]);
  const setOrder = (change: Parameters<typeof addOrder>[1]) =>
    updateWhere(store.database, 'service_orders', change ?? {}, 'id = ?', [order]);
  const closed = 'Order yang sudah diambil atau dibatalkan tidak dapat diubah';
  const mechanic = addStaff(store, 'Budi', 'PETUGAS');
  const owner = store.context.session.userId;
  setOrder({ status: 'PICKED_UP' });
  set({ needs_price: 1 });
  workAs(store, mechanic);
  await expectRefusals(store, () => record([{ ...attempt, decision: 'APPROVED' }], 'IN_STORE'), [
    [
      'FORBIDDEN',
      'Mencatat persetujuan pelanggan memerlukan hak "Melakukan transaksi kasir" (peran Mekanik tidak memegang uang)',
      () => workAs(store, owner),
    ],
    ['INVALID', closed, () => setOrder({ status: 'ESTIMATE', kind: 'WARRANTY' })],
    ['INVALID', 'Persetujuan per item hanya untuk order bengkel', () => setOrder({ kind: 'WORKSHOP' })],
    ['NOT_FOUND', 'Item order tidak ditemukan', () => Object.assign(attempt, { lineId: oil })],
    ['INVALID', '"Oli" belum diberi harga', () => set({ needs_price: 0, unit_price: 0 })],
    ['INVALID', '"Oli" tidak perlu persetujuan (gratis / garansi)', () => set({ unit_price: 1 })],
  ]);
  await expect(record([], 'IN_STORE')).rejects.toMatchObject({ message: 'Pilih item yang diputuskan' });
  const known = { lineId: oil, decision: 'APPROVED' } as const;
  const before = storedData(store);
  for (const [decision, channel, message] of [
    [known, 'LINK', 'Persetujuan lewat tautan dicatat oleh server'],
    [known, 'FAX', 'Cara persetujuan tidak valid'],
    [{ ...known, decision: 'MAYBE' }, 'PHONE', 'Keputusan tidak valid'],
  ] as const) {
    await expect(record([decision as LineDecision], channel as AnswerChannel)).rejects.toThrow(message);
  }
  expect(storedData(store)).toEqual(before);
});
