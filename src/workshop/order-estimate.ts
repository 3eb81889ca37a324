import { hasPermission } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { billableServiceOrderLines } from '../service_orders/billable-lines.ts';
import { catchAllVariantIds } from '../service_orders/catch-all-variants.ts';
import { isAwaitingApproval, latestApprovalsByLine, serviceOrderApprovals } from '../service_orders/line-approvals.ts';
import type { ServiceOrderDetail } from '../service_orders/order-detail.ts';
import type { OrderLine } from '../service_orders/order-records.ts';
import { staffNames } from '../service_orders/staff-names.ts';
import { type EstimateTotals, estimateTotals, partsAmong } from './estimate-totals.ts';
import { type OrderLineRow, orderLineRows } from './order-line-row.ts';

/** The work and the parts of an order, and what can be done about them. */
export interface OrderEstimate {
  lines: EstimateLine[];
  /** Null for those who see no prices. */
  totals: EstimateTotals | null;
  /** The customer has yet to agree to all of it. */
  isEstimate: boolean;
  /** Lines can be added. */
  canChange: boolean;
  canNoteFinding: boolean;
  /** What the customer has to say something about; null while there is nothing to ask. */
  question: EstimateQuestion | null;
}

export interface EstimateLine extends OrderLineRow {
  isPart: boolean;
  /** What this user can do with it now. */
  actions: OrderLineAction[];
  mayChangePrice: boolean;
}

export interface EstimateQuestion {
  /** The ids of the lines that wait for an answer. */
  awaiting: string[];
  /** How many findings have no price yet: until then nobody can agree to the whole. */
  unpriced: number;
}

export type OrderLineAction = 'edit' | 'staff' | 'split' | 'remove';

interface LineState {
  isPart: boolean;
  /** What the customer said about it last. */
  decision: string | undefined;
}

/** What fits a line, in the order in which it is offered. What the customer has decided about stays as it was asked. */
export function orderLineActions(
  { qty_milli }: Pick<OrderLine, 'qty_milli'>,
  { isPart, decision }: LineState,
): OrderLineAction[] {
  const actions: OrderLineAction[] = ['staff'];
  if (!isPart && qty_milli >= 2 && decision !== 'DECLINED') actions.push('split');
  return decision === undefined ? ['edit', ...actions, 'remove'] : actions;
}

/** `isOpen` says whether the order can be changed at all, and here. */
export function orderEstimate(context: RequestContext, detail: ServiceOrderDetail, isOpen: boolean): OrderEstimate {
  const { database } = context;
  const { order, lines } = detail;
  const { summary } = billableServiceOrderLines(database, order);
  const latest = latestApprovalsByLine(serviceOrderApprovals(database, order.id));
  const awaiting = lines
    .filter((line) => summary.pending.includes(line.id) || isAwaitingApproval(order.kind, line, latest))
    .map(({ id }) => id);
  const parts = partsAmong(database, lines);
  const mayTakeMoney = hasPermission(context, 'sales.checkout');
  const mayChangePrices = hasPermission(context, 'services.manage');
  const freeVariants = catchAllVariantIds(database);

  const isUnpaid = isOpen && order.sale_id === null && order.prepaid_sale_id === null;
  const canChange = isUnpaid && mayTakeMoney;
  const isEstimate = awaiting.length > 0 || order.status === 'RECEIVED' || order.status === 'ESTIMATE';
  // On a claim customers decide about nothing, and whatever is found besides is an order of its own.
  const isWorkshop = order.kind === 'WORKSHOP';
  const isInWork = ['APPROVED', 'IN_PROGRESS', 'WAITING_PARTS'].includes(order.status);

  const facts = { mayTakeMoney, summary, latest, awaiting: new Set(awaiting), staffNames: staffNames(database) };
  return {
    lines: orderLineRows(lines, facts).map((row) => {
      const { id, variant_id } = row.line;
      const state = { isPart: parts.has(id), decision: latest.get(id)?.decision };
      return {
        ...row,
        isPart: state.isPart,
        actions: canChange ? orderLineActions(row.line, state) : [],
        mayChangePrice: mayChangePrices || variant_id === null || freeVariants.has(variant_id),
      };
    }),
    totals: mayTakeMoney ? estimateTotals(context, detail, summary, parts) : null,
    isEstimate,
    canChange,
    canNoteFinding: isWorkshop && isUnpaid && (isInWork || !mayTakeMoney),
    question:
      isWorkshop && canChange && isEstimate && lines.length > 0
        ? { awaiting, unpriced: summary.unpriced.length }
        : null,
  };
}
