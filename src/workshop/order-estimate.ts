import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { isInEstimate } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isInPiecesSql } from '../inventory/whole-units.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { catchAllVariantIds } from '../service_orders/catch-all-variants.ts';
import { isOnItsWay, newWorkAmong, recalledLines, undoneWhenReady } from '../service_orders/done-work.ts';
import { agreedBeforeRefusal } from '../service_orders/former-prices.ts';
import { agreedLines, allAnswers, isApprovableLine, latestApprovalsByLine } from '../service_orders/line-approvals.ts';
import { isAgreed, linesToAsk } from '../service_orders/lines-to-ask.ts';
import type { ServiceOrderDetail } from '../service_orders/order-detail.ts';
import { pricingBlockerMessage } from '../service_orders/order-guards.ts';
import type { OrderLine } from '../service_orders/order-records.ts';
import { partsAmong } from '../service_orders/parts-among.ts';
import { mechanicOfLine, withMechanicOfParts } from '../service_orders/take-on-work.ts';
import { staffNames } from '../staff/staff-names.ts';
import { answerText } from './customer-answer.ts';
import { type EstimateTotals, estimateTotals } from './estimate-totals.ts';
import { type OrderLineRow, orderLineRows } from './order-line-row.ts';
import { owedParts } from './parts/waiting-parts.ts';

/** The work and the parts of an order, and what can be done about them. */
export interface OrderEstimate {
  lines: EstimateLine[];
  /** Null for those who see no prices. */
  totals: EstimateTotals | null;
  /** The customer has yet to agree to all of it. */
  isEstimate: boolean;
  /** What has to be settled before the order can be billed. */
  blocker: string | null;
  /** What the customer has said since the order last moved on. */
  answer: string | null;
  /** Work can begin without another word from the customer. */
  isAgreed: boolean;
  /** What came after everything else was done. */
  newWork: string[];
  /** Lines can be added. */
  canChange: boolean;
  canNoteFinding: boolean;
  /** What the customer has to say something about; null while there is nothing to ask. */
  question: EstimateQuestion | null;
}

export interface EstimateLine extends OrderLineRow {
  isPart: boolean;
  /** What only its description names comes with no delivery that somebody could note. */
  isInCatalogue: boolean;
  mechanicId: string | null;
  /** What else its next mechanic takes over: with the last work of one, their parts. */
  partsAlong: string[];
  /** What this user can do with it now. */
  actions: OrderLineAction[];
  mayChangePrice: boolean;
  /** What it is counted in, where there are no parts of one, as there are of a litre and of an hour's work. */
  wholeUnit: string | null;
  /** The customer has agreed to it once, maybe at another price. */
  wasAgreed: boolean;
  /** With a yes comes the question whether it is still to be done. */
  isUndone: boolean;
}

export interface EstimateQuestion {
  /** The ids of the lines that wait for an answer. */
  awaiting: string[];
  /** The customer has agreed to some of it once, at another price. */
  wasAgreed: boolean;
  /** The customer has answered something of this order before. */
  wasAnswered: boolean;
  /** The last message to the customer hasn't left. */
  isUntold: boolean;
  /** How many findings have no price yet: until then nobody can agree to the whole. */
  unpriced: number;
  /** Those of which whoever notes a yes says whether they are still to be done, by name. */
  undone: string[];
}

export type OrderLineAction = 'approve' | 'decline' | 'edit' | 'staff' | 'split' | 'order' | 'arrived' | 'remove';

interface LineState {
  isPart: boolean;
  /** The customer has a say in it. */
  isDecidable: boolean;
  /** What the customer said about it last. */
  decision: string | undefined;
  /** The customer has said something about it once, maybe at another price. */
  wasAnswered: boolean;
}

/** What fits a line, in the order in which it is offered. */
function orderLineActions(
  line: OrderLine,
  { isPart, isDecidable, decision, wasAnswered }: LineState,
  canChange: boolean,
): OrderLineAction[] {
  const isWanted = decision !== 'DECLINED';
  const isToCome = isOnItsWay(line);
  const fits: Record<OrderLineAction, boolean> = {
    approve: canChange && isDecidable && decision !== 'APPROVED',
    decline: canChange && isDecidable && isWanted,
    // Another price is a new question for the customer.
    edit: canChange && isWanted,
    staff: canChange,
    split: canChange && !isPart && line.qty_milli >= 2 && isWanted,
    // Who noted that it is wanted may not know where it is bought.
    order: canChange && isPart && (line.special_order !== 1 || (isToCome && line.supplier_id === null)) && isWanted,
    // Whoever opens the box may say so, also when everything is paid.
    arrived: isToCome && isWanted,
    remove: canChange && !wasAnswered,
  };
  return (Object.keys(fits) as OrderLineAction[]).filter((action) => fits[action]);
}

/** `isOpen` says whether the order can be changed at all, and here. */
export function orderEstimate(context: RequestContext, detail: ServiceOrderDetail, isOpen: boolean): OrderEstimate {
  const { database } = context;
  const { order } = detail;
  const { summary } = billableServiceOrderLines(database, order);
  const wanted = detail.lines.filter(({ id }) => !summary.declined.includes(id));
  const lines = withMechanicOfParts(database, order, detail.lines, wanted);
  const answers = allAnswers(database, [order.id]);
  const latest = latestApprovalsByLine(answers);
  const agreed = agreedLines(answers);
  const awaiting = linesToAsk(order, lines, answers).map(({ id }) => id);
  const lastMessage = detail.events.find(({ channel }) => channel !== null);
  const movedAt = detail.events.find(({ status }) => status !== null)?.at;
  const blocker = pricingBlockerMessage(summary);
  const parts = partsAmong(database, lines);
  const wholeUnits = wholeUnitsAmong(database, lines);
  const mayTakeMoney = hasPermission(context, 'sales.checkout');
  const mayChangePrices = hasPermission(context, 'services.manage');
  const freeVariants = catchAllVariantIds(database);

  const isUnpaid = isOpen && order.sale_id === null && order.prepaid_sale_id === null;
  const canChange = isUnpaid && mayTakeMoney;
  const isEstimate = awaiting.length > 0 || isInEstimate(order.status);
  // On a claim customers decide about nothing, and whatever is found besides is an order of its own.
  const isWorkshop = order.kind === 'WORKSHOP';
  const isInWork = ['APPROVED', 'IN_PROGRESS', 'WAITING_PARTS'].includes(order.status);

  const mechanicOf = (line: OrderLine) => mechanicOfLine(line, order.assignee_user_id);
  const isWork = ({ id }: OrderLine) => !parts.has(id) && !summary.declined.includes(id);
  const partsAlong = (line: OrderLine) => {
    const others = lines.filter(({ id }) => id !== line.id);
    const ofSame = others.filter((other) => mechanicOf(other) === mechanicOf(line));
    // Parts of nobody may belong to whatever work there is.
    const isLast = !(mechanicOf(line) === null ? others : ofSame).some(isWork);
    return isWork(line) && isLast ? ofSame.map(({ id }) => id) : [];
  };

  const agreedBefore = agreedBeforeRefusal(order, lines, answers);
  const owed = owedParts(database, [order.id]).map(({ id }) => id);
  const undone = undoneWhenReady(order, recalledLines(order.kind, lines, answers, order.ready_at));

  const facts = {
    // What comes once the vehicle is gone is asked about no more, and billed to nobody.
    awaiting: new Set([...awaiting, ...summary.pending]),
    ...{ mayTakeMoney, summary, latest, agreedBefore, staffNames: staffNames(database) },
    mechanicId: order.assignee_user_id,
  };
  return {
    lines: orderLineRows(lines, facts).map((row) => {
      const { id, variant_id } = row.line;
      const isPart = parts.has(id);
      const state = {
        isPart,
        isDecidable: isApprovableLine(order.kind, row.line),
        decision: latest.get(id)?.decision,
        wasAnswered: answers.some(({ line_id }) => line_id === id),
      };
      return {
        ...row,
        isPart,
        isInCatalogue: variant_id !== null && !freeVariants.has(variant_id),
        mechanicId: mechanicOf(row.line),
        partsAlong: partsAlong(row.line),
        actions: isOpen ? orderLineActions(row.line, state, canChange) : owed.includes(id) ? ['arrived'] : [],
        wasAgreed: agreed.has(id),
        isUndone: undone.some((line) => line.id === id),
        wholeUnit: wholeUnits.get(variant_id ?? '') ?? null,
        mayChangePrice: mayChangePrices || variant_id === null || freeVariants.has(variant_id),
      };
    }),
    totals: mayTakeMoney ? estimateTotals(context, detail, summary, parts) : null,
    isEstimate,
    blocker,
    answer: answerText({ kind: order.kind, status: order.status, movedAt }, lines, answers),
    isAgreed: isAgreed(order, lines, answers),
    newWork: newWorkAmong(order.kind, lines, answers).map(({ description }) => description),
    canChange,
    canNoteFinding: isWorkshop && isUnpaid && (isInWork || !mayTakeMoney),
    question:
      isWorkshop && canChange && isEstimate && awaiting.length + summary.unpriced.length > 0
        ? {
            awaiting,
            wasAgreed: awaiting.some((id) => agreed.has(id)),
            wasAnswered: answers.length > 0,
            isUntold: lastMessage?.channel === 'NONE' && lastMessage.status === null,
            unpriced: summary.unpriced.length,
            undone: undone.filter(({ id }) => awaiting.includes(id)).map(({ description }) => description),
          }
        : null,
  };
}

/** By variant. */
function wholeUnitsAmong(database: AppDatabase, lines: readonly OrderLine[]): Map<string, string> {
  const goods = database.selectAll<{ id: string; code: string }>(
    `SELECT v.id, u.code FROM item_variants v JOIN items i ON i.id = v.item_id JOIN units u ON u.id = i.unit_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND ${isInPiecesSql}`,
    [JSON.stringify(lines.map(({ variant_id }) => variant_id))],
  );
  return new Map(goods.map(({ id, code }) => [id, code]));
}
