import { expect, test } from 'vitest';
import type { RowChange } from '../core/schema/contract.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { latestApprovalsByLine, standingAnswers } from '../service_orders/line-approvals.ts';
import { linesToAsk } from '../service_orders/lines-to-ask.ts';
import { serviceOrderLines } from '../service_orders/order-records.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { orderLineRows } from './order-line-row.ts';

test('a row tells what a line is, who does it and where it stands, and mechanics see no prices', () => {
  const store = openWorkshop();
  const { database } = store;
  const id = addOrder(store);
  const budi = addStaff(store, 'Budi', 'PETUGAS');
  const add = (description: string, change: RowChange<'service_order_lines'>) =>
    addOrderLine(store, id, { description, ...change });
  addLineApproval(
    store,
    add('Servis', { staff_user_id: budi, warranty_until_km: 5000, warranty_until_date: '2026-03-07' }),
    'APPROVED',
    { channel: 'LINK' },
  );
  addLineApproval(store, add('Oli', { qty_milli: 1500 }), 'DECLINED', { channel: 'PHONE' });
  add('Kampas', { special_order: true, part_eta: '2026-03-07', supplier_id: 'sinar' });
  add('Kampas', { unit_price: 0, special_order: true, part_arrived_at: '2026', part_eta: '2026-03-07' });
  add('Aki', { unit_price: 0, special_order: true });
  add('Temuan', { unit_price: 0, needs_price: true });

  const answers = standingAnswers(database, id);
  const lines = serviceOrderLines(database, id);
  const facts = {
    summary: billableServiceOrderLines(database, { id, kind: 'WORKSHOP' }).summary,
    latest: latestApprovalsByLine(answers),
    awaiting: new Set(linesToAsk({ kind: 'WORKSHOP', status: 'ESTIMATE' }, lines, answers).map((line) => line.id)),
    staffNames: new Map([[budi, 'Budi']]),
    agreedBefore: new Map(),
    mechanicId: null,
  };
  const none = { isDeclined: false, decision: null, formerTotal: null, part: null, warranty: null, amount: null };
  const nobody = 'Mekanik: belum ditentukan';
  expect(orderLineRows(lines, { ...facts, mayTakeMoney: true }).map(({ line: _, ...row }) => row)).toEqual([
    {
      ...none,
      key: 'wo-line-Servis',
      work: '1 × Rp50.000 · Mekanik: Budi',
      decision: { text: 'Disetujui · lewat tautan', tone: 'success' },
      warranty: 'Garansi s.d. 5.000 km atau 07/03/2026',
      amount: 'Rp50.000',
    },
    {
      ...none,
      key: 'wo-line-Oli',
      isDeclined: true,
      work: `1,5 × Rp50.000 · ${nobody}`,
      decision: { text: 'Ditolak · telepon', tone: 'error' },
      amount: '-',
    },
    {
      ...none,
      key: 'wo-line-Kampas',
      work: `1 × Rp50.000 · ${nobody}`,
      decision: { text: 'Menunggu keputusan', tone: 'warning' },
      part: { text: 'Dipesan · perkiraan 07/03/2026', tone: 'info' },
      amount: 'Rp50.000',
    },
    {
      ...none,
      key: 'wo-line-Kampas#2',
      work: `1 × Rp0 · ${nobody}`,
      part: { text: 'Part sudah datang', tone: 'success' },
      amount: 'Rp0',
    },
    {
      ...none,
      key: 'wo-line-Aki',
      work: `1 × Rp0 · ${nobody}`,
      part: { text: 'Supplier belum dipilih', tone: 'warning' },
      amount: 'Rp0',
    },
    { ...none, key: 'wo-line-Temuan', work: nobody, decision: { text: 'Perlu harga', tone: 'error' } },
  ]);
  expect(orderLineRows(lines, { ...facts, mayTakeMoney: false }).map(({ work, amount }) => [work, amount])).toEqual([
    ['Mekanik: Budi', null],
    [`1,5 × · ${nobody}`, null],
    [nobody, null],
    [nobody, null],
    [nobody, null],
    [nobody, null],
  ]);
});
