import { beforeEach, expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import type { Row, RowChange } from '../core/schema/contract.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { latestApprovalsByLine, standingAnswers } from '../service_orders/line-approvals.ts';
import { serviceOrderLines } from '../service_orders/order-records.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
let first: string;
let second: string;
beforeEach(() => {
  store = openWorkshop();
  [first, second] = [addStaff(store, 'Joko', 'PETUGAS'), addStaff(store, 'Budi', 'PETUGAS')];
});

test('two mechanics share a line, and the customer has agreed to both halves', async () => {
  const { database, call } = store;
  const id = addOrder(store);
  const lineId = addOrderLine(store, id, { qty_milli: 1001, staff_user_id: first, batch_no: 2 });
  addLineApproval(store, lineId, 'APPROVED', { channel: 'LINK' });
  await call.workshop.splitLine(id, lineId, second);
  const lines = serviceOrderLines(database, id);
  expect(lines).toMatchObject([
    { qty_milli: 501, staff_user_id: first, unit_price: 50_000, batch_no: 2 },
    { qty_milli: 500, staff_user_id: second, unit_price: 50_000, batch_no: 2 },
  ]);
  const latest = latestApprovalsByLine(standingAnswers(database, id));
  expect(lines.map((line) => latest.get(line.id))).toMatchObject([
    { decision: 'APPROVED', channel: 'LINK', reason: null },
    { decision: 'APPROVED', channel: 'LINK', reason: 'Dibagi dua mekanik' },
  ]);
  const event = database.selectOne<{ note: string }>('SELECT note FROM service_order_events');
  expect(event?.note).toBe('Dibagi dua mekanik: Servis ringan (Joko & Budi)');
});

test('a line is not split again while only one half has come from another phone', async () => {
  const { database, call } = store;
  const id = addOrder(store);
  const lineId = addOrderLine(store, id);
  const [{ qty_milli, updated_at }] = serviceOrderLines(database, id) as [Row<'service_order_lines'>];
  await call.workshop.splitLine(id, lineId, second);
  writeSilently(database, () =>
    updateWhere(database, 'service_order_lines', { qty_milli, updated_at }, 'id = ?', [lineId]),
  );
  await expect(call.workshop.splitLine(id, lineId, second)).rejects.toThrow('Baris ini sudah dibagi di HP lain');
});

test.each<[string, RowChange<'service_orders'>, RowChange<'service_order_lines'>, string]>([
  ['a laundry order', { kind: 'LAUNDRY' }, {}, 'Hanya untuk order bengkel'],
  ['a finished order', { status: 'PICKED_UP' }, {}, 'Order yang sudah diambil atau dibatalkan tidak dapat diubah'],
  ['a paid order', { prepaid_sale_id: 'sale' }, {}, 'Order yang sudah dibayar tidak bisa diubah mekaniknya'],
  ['the last thousandth', {}, { qty_milli: 1 }, 'Baris ini tidak bisa dibagi lagi'],
])('refused: %s', async (_, order, line, message) => {
  const id = addOrder(store, order);
  await expect(store.call.workshop.splitLine(id, addOrderLine(store, id, line), second)).rejects.toThrow(message);
  expect(serviceOrderLines(store.database, id)).toHaveLength(1);
});
