import type { PaymentMethod } from '../../cash/payment-methods.ts';
import { paymentSettings } from '../../cash/payment-settings.ts';
import { hasPermission } from '../../core/access.ts';
import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { findRow } from '../../core/database/rows.ts';
import { orderStatusLabel } from '../../core/order-statuses.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { isModuleOn } from '../../core/settings.ts';
import { debtLeft } from '../../customers/credit-limit.ts';
import { loyaltySnapshot } from '../../customers/loyalty/loyalty-snapshot.ts';
import { resolveMergedCustomer } from '../../customers/merged-customers.ts';
import { freeCreditBalance } from '../../customers/store-credit.ts';
import type { Bill } from '../../pos/bill-changes.ts';
import { freeServiceLabel, type OrderDiscount } from '../../pos/order-payment-summary.ts';
import { type ApprovalSummary, billableServiceOrderLines } from '../bill/billable-lines.ts';
import { lineTotal } from '../bill/line-totals.ts';
import { serviceOrderDiscount } from '../bill/order-discount.ts';
import type { ServiceOrderPaymentState } from '../bill/payment-state.ts';
import { cashierDiscountNeedsApproval, serviceOrderPaymentState } from '../bill/read-payment-state.ts';
import { agreedBeforeRefusal, agreedBeforeText } from '../former-prices.ts';
import { allAnswers } from '../line-approvals.ts';
import { getVisibleOrder, requireCashierRight } from '../order-guards.ts';
import { type OrderLine, type ServiceOrder, serviceOrderLines } from '../order-records.ts';
import { quotaUnitLabel } from '../other-trades/laundry-quota.ts';
import { type QuotaPreview, serviceOrderQuotaPreview } from '../other-trades/quota-preview.ts';
import { earningWork, mechanicOfLine, withMechanicOfParts } from '../take-on-work.ts';
import { isMoreThanCashPaid, pickupObstacle } from './pick-up-order.ts';

/** What the cashier may decide before an order is paid. */
export interface PickupChoices {
  /** Given now, in place of what was agreed before; null leaves that. */
  discount: OrderDiscount | null;
  /** Whether packages that the customer has bought may pay a part. */
  useQuota: boolean;
}

/** Everything that the cashier sees before an order is paid. */
export interface PickupBill extends Bill {
  /** What it was asked with. */
  choices: PickupChoices;
  /** Somebody else may have handed the order over, or found more work, since the cashier began. */
  obstacle: string | null;
  kind: string;
  /** What isn't billed, and may be done all the same: the customer refused a higher price than they had agreed to. */
  refused: string[];
  /** Work and parts for which staff earn a share, and that name nobody: once they are paid, nobody can be added. */
  withoutMechanic: string[];
  /** Who gave no name has no balance, and can't owe anything. */
  isNamed: boolean;
  payment: ServiceOrderPaymentState;
  /** What was agreed before. */
  agreedDiscount: OrderDiscount | null;
  /** What packages and promotions take off; null for what was paid beforehand. */
  savings: QuotaPreview | null;
  /** In what the customer's packages count; null without any. */
  quotaUnit: string | null;
  /** What the customer may spend beyond the deposit. */
  credit: number;
  mayPayLater: boolean;
  /** Whose debt it becomes: an insurer's vehicle may be fetched by its driver. */
  debtor: string | null;
  /** As in `CartBill`. */
  debtLeft: number | null;
  /** With a name the customer could. */
  couldPayLater: boolean;
  methods: PaymentMethod[];
  /** As in `CartBill`. */
  checksLater: boolean;
  /** What this cashier can't decide alone: money paid too much doesn't go back in cash then. */
  needsApproval: { discount: boolean; excess: boolean };
  points: PromisedPoints | null;
}

/** What is paid from the balance earns none, but for the deposit. */
interface PromisedPoints {
  /** When the balance pays what it can. */
  earned: number;
  /** When it pays nothing. */
  earnedWithoutBalance: number;
  tier: string | null;
}

export function loadPickupBill(context: RequestContext, orderId: string, choices: PickupChoices): PickupBill {
  requireCashierRight(context, 'Pengambilan & pembayaran');
  const { database } = context;
  const { discount, useQuota } = choices;
  const order = getVisibleOrder(context, orderId);
  const { customer_id: customerId } = order;
  const { enabledMethods: methods, requireVerification: checksLater } = paymentSettings(database);
  const payment = serviceOrderPaymentState(context, order, { typedDiscount: discount?.discount, useQuota });
  const { lines, summary } = billableServiceOrderLines(database, order);
  const agreed = serviceOrderDiscount(order);
  const isNamed = !isWalkInCustomer(customerId);
  const hasDebts = isModuleOn(database, 'finance');
  const debtor = isNamed ? findRow(database, 'customers', resolveMergedCustomer(database, customerId)) : null;
  const isPrepaid = payment.mode === 'PREPAID';
  const credit = isNamed && !isPrepaid ? freeCreditBalance(database, customerId) : 0;
  return {
    choices,
    total: payment.dueAmount,
    lines: billLines(order, lines, payment),
    obstacle: obstacleText(database, order, summary),
    kind: order.kind,
    refused: refusedTexts(database, order),
    withoutMechanic: workOfNobody(database, order, lines),
    isNamed,
    payment,
    agreedDiscount: agreed && { discount: agreed, reason: agreed.reason },
    savings: isPrepaid ? null : serviceOrderQuotaPreview(context, order, useQuota),
    quotaUnit: quotaUnitLabel(database, customerId),
    credit,
    mayPayLater: isNamed && hasDebts,
    debtor: debtor?.name ?? null,
    debtLeft: isNamed ? debtLeft(context, customerId) : null,
    couldPayLater: !isNamed && hasDebts,
    methods,
    checksLater,
    needsApproval: {
      discount: Boolean(
        discount?.discount && cashierDiscountNeedsApproval(context, order, discount.discount, useQuota),
      ),
      excess:
        payment.overpaidAmount > 0 &&
        !hasPermission(context, 'services.manage') &&
        (isNamed || isMoreThanCashPaid(database, order, payment)),
    },
    points: isPrepaid ? null : promisedPoints(database, debtor?.id ?? null, payment, credit),
  };
}

/** Without what somebody has said to be nobody's. */
function workOfNobody(database: AppDatabase, order: ServiceOrder, lines: readonly OrderLine[]): string[] {
  if (order.kind !== 'WORKSHOP') return [];
  const isNobodys = (line: OrderLine) =>
    line.no_mechanic === 0 && mechanicOfLine(line, order.assignee_user_id) === null;
  const nobodys = withMechanicOfParts(database, order, lines).filter((line) => line.unit_price > 0 && isNobodys(line));
  return earningWork(database, nobodys).map(({ description }) => description);
}

function refusedTexts(database: AppDatabase, order: ServiceOrder): string[] {
  const lines = serviceOrderLines(database, order.id);
  const former = agreedBeforeRefusal(order, lines, allAnswers(database, [order.id]));
  return lines.flatMap(({ id, description }) => {
    const price = former.get(id);
    return price ? `${description} ditolak. ${agreedBeforeText(lineTotal(price))}.` : [];
  });
}

function promisedPoints(
  database: AppDatabase,
  customerId: string | null,
  { billedTotal, dueAmount }: ServiceOrderPaymentState,
  credit: number,
): PromisedPoints | null {
  const pointsFor = (amount: number) => loyaltySnapshot(database, customerId, amount).customer;
  const member = pointsFor(billedTotal);
  if (!member || member.earnPreview === 0) return null;
  return {
    earned: pointsFor(billedTotal - Math.min(credit, dueAmount))?.earnPreview ?? 0,
    earnedWithoutBalance: member.earnPreview,
    tier: member.tierName,
  };
}

/** Why nothing can be paid now, and how far the order is instead. */
function obstacleText(database: AppDatabase, order: ServiceOrder, summary: ApprovalSummary): string | null {
  const obstacle = pickupObstacle(database, order, summary);
  if (!obstacle || order.status === 'READY') return obstacle?.message ?? null;
  return `${obstacle.message}. Sekarang: ${orderStatusLabel(order.status)}.`;
}

/** What the total rests on. */
function billLines(
  { kind }: ServiceOrder,
  lines: readonly OrderLine[],
  { manualDiscountAmount, freeServiceAmount, depositUsed }: ServiceOrderPaymentState,
): Bill['lines'] {
  const reductions = [
    { key: 'discount', name: 'Diskon', total: -manualDiscountAmount },
    { key: 'free', name: freeServiceLabel(kind), total: -freeServiceAmount },
    { key: 'deposit', name: 'DP terpakai', total: -depositUsed },
  ];
  return [
    ...lines.map((line) => ({ key: line.id, name: line.description, total: lineTotal(line) })),
    ...reductions.filter(({ total }) => total < 0),
  ];
}
