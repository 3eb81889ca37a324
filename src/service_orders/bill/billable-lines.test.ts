import { expect, test } from 'vitest';
import { addLineApproval, addOrder, addOrderLine } from '../../testing/test-orders.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { type ApprovalSummary, billableLinesOfOrders } from './billable-lines.ts';

interface TestLine {
  unit_price?: number;
  needs_price?: boolean;
  /** One after the other; "-" takes back the one before. */
  decisions?: readonly ('APPROVED' | 'DECLINED' | '-')[];
}

const free = { unit_price: 0 };
const finding = { unit_price: 0, needs_price: true };
const approved: TestLine = { decisions: ['APPROVED'] };
const declined: TestLine = { decisions: ['DECLINED'] };

test.each<{ name: string; kind?: string; lines: TestLine[]; summary: Record<keyof ApprovalSummary, number[]> }>([
  {
    name: 'without any decision all that has a price',
    lines: [{}, free, finding],
    summary: { billed: [0, 1], declined: [], pending: [], unpriced: [2] },
  },
  {
    name: 'after the first decision what is agreed or free',
    lines: [{}, free, approved, declined, finding],
    summary: { billed: [1, 2], declined: [3], pending: [0], unpriced: [4] },
  },
  {
    name: 'what the customer said last',
    lines: [
      { decisions: ['DECLINED', 'APPROVED'] },
      { decisions: ['APPROVED', 'DECLINED'] },
      { decisions: ['DECLINED', '-'] },
    ],
    summary: { billed: [0], declined: [1], pending: [2], unpriced: [] },
  },
  {
    name: 'laundry but for what was declined',
    kind: 'LAUNDRY',
    lines: [{}, finding, approved, declined],
    summary: { billed: [0, 1, 2], declined: [3], pending: [], unpriced: [] },
  },
])('an order bills $name', ({ kind = 'WORKSHOP', lines, summary }) => {
  const store = openWorkshop();
  const id = addOrder(store, { kind });
  const ids = lines.map(({ decisions = [], ...line }) => {
    const lineId = addOrderLine(store, id, line);
    for (const decision of decisions) {
      if (decision === '-')
        store.database.execute("UPDATE service_order_approvals SET deleted_at = 'now' WHERE line_id = ?", [lineId]);
      // At one time, the greater id decides.
      else addLineApproval(store, lineId, decision, { at: '2026-01-05' });
    }
    return lineId;
  });
  const bare = { id: addOrder(store), kind };
  const found = billableLinesOfOrders(store.database, [bare, { id, kind }]).get(id);
  const idsOf = (places: number[]) => places.map((place) => ids[place]);
  expect(found?.summary).toEqual(
    Object.fromEntries(Object.entries(summary).map(([key, places]) => [key, idsOf(places)])),
  );
  expect(found?.lines.map((line) => line.id)).toEqual(idsOf(summary.billed));
});
