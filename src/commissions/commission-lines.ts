import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import type { Steps } from '../core/long-work.ts';
import { monthsOf } from '../core/periods.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { isLabourSql } from '../service_orders/catch-all-variants.ts';
import { workshopKindsSql } from '../service_orders/order-kinds.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import type { CommissionRule } from './best-rule.ts';
import { type CommissionTerms, type EarnedCommission, earnedCommission, type SoldWork } from './line-commission.ts';
import { packageCommissionBasis } from './other-trades/session-packages.ts';
import { payoutsByWork } from './payout-records.ts';
import { formatRuleValue } from './rule-value.ts';

/** What somebody earned with one line of a sale. Nothing of this is stored: returns and new rules change it. */
export interface CommissionLine {
  id: string;
  saleNumber: string;
  saleAt: string;
  staffUserId: string;
  itemName: string;
  qtyMilli: number;
  refundedQtyMilli: number;
  base: number;
  /** Null when no rule applies. */
  ruleText: string | null;
  commission: number;
  /** The numbers of the payouts that paid for it. */
  paidWith: string[];
}

export const earnedWith = (lines: readonly CommissionLine[]): number =>
  sumOf(lines.map(({ commission }) => commission));

export const isUnpaid = ({ paidWith }: CommissionLine): boolean => paidWith.length === 0;

/** What somebody earned between two times, both included, line by line in the order of the sales. */
export function commissionSaleItems(
  { database }: RequestContext,
  from: string,
  to: string,
  staffUserId: string,
): CommissionLine[] {
  const terms = commissionTerms(database);
  const categories = ruledCategories(database);
  const payoutsOf = payoutsByWork(database, staffUserId, from, to);
  const sold = database.selectAll<SoldLine & Pick<CommissionLine, 'saleNumber' | 'itemName'>>(
    `${soldLines(database, 's.number AS saleNumber, l.name_snapshot AS itemName')} AND l.staff_user_id = ?
     ORDER BY s.at, l.rowid`,
    [from, to, null, staffUserId],
  );
  return sold.map((line) => {
    const { id, saleNumber, saleAt, itemName, qtyMilli, refundedQtyMilli } = line;
    const { base, rule, commission } = earnedCommission(terms, soldWork(categories, line));
    return {
      ...{ id, saleNumber, saleAt, staffUserId, itemName, qtyMilli, refundedQtyMilli, base, commission },
      ruleText: rule && formatRuleValue(rule),
      paidWith: payoutsOf(line),
    };
  });
}

/** What somebody did and earned in a period. */
export interface CommissionSum {
  lineCount: number;
  /** Without what was returned. */
  qtyMilli: number;
  baseTotal: number;
  commissionTotal: number;
  /** What of it was paid for; missing where nothing was. */
  settledTotal?: number;
  /** Payouts that paid for the same work. */
  repeatedPayouts?: string[];
}

/** The sums of all staff by their ids, in the order of their first work: with the sales of one outlet, or of all. */
export function* commissionSums(
  { database }: RequestContext,
  from: string,
  to: string,
  outletId: string | null = null,
): Steps<Map<string, CommissionSum>> {
  const terms = commissionTerms(database);
  const categories = ruledCategories(database);
  const sums = new Map<string, CommissionSum>();
  const months = monthsOf([from, to]);
  for (const [index, month] of months.entries()) {
    const payoutsOf = payoutsByWork(database, null, ...month);
    const sold = database.selectAll<SoldLine>(`${soldLines(database)} ORDER BY s.at`, [...month, outletId]);
    for (const line of sold) {
      addTo(sums, line, earnedCommission(terms, soldWork(categories, line)), payoutsOf(line));
    }
    yield { done: index + 1, total: months.length };
  }
  return sums;
}

function addTo(
  sums: Map<string, CommissionSum>,
  line: SoldLine,
  { base, commission }: EarnedCommission,
  payouts: readonly string[],
): void {
  const { staffUserId, qtyMilli, refundedQtyMilli } = line;
  const sum: CommissionSum = sums.get(staffUserId) ?? { lineCount: 0, qtyMilli: 0, baseTotal: 0, commissionTotal: 0 };
  sum.lineCount++;
  sum.qtyMilli += qtyMilli - refundedQtyMilli;
  sum.baseTotal += base;
  sum.commissionTotal += commission;
  if (payouts.length > 0) sum.settledTotal = (sum.settledTotal ?? 0) + commission;
  if (payouts.length > 1) sum.repeatedPayouts = [...new Set([...(sum.repeatedPayouts ?? []), ...payouts])];
  sums.set(staffUserId, sum);
}

const commissionTerms = (database: AppDatabase): CommissionTerms => ({
  rules: activeRules(database),
  commissionOnParts: workshopSettings(database).commissionOnParts,
  packages: packageCommissionBasis(database),
});

export const activeRules = (database: AppDatabase): CommissionRule[] =>
  database.selectAll(`SELECT * FROM commission_rules WHERE ${ruleApplies} ORDER BY rowid`);

const ruleApplies = 'deleted_at IS NULL AND active = 1';

/** The categories that have a rule, by variant: to look up that of each line takes too long. */
const ruledCategories = (database: AppDatabase): Map<string, string> =>
  new Map(
    database
      .selectAll<{ variantId: string; categoryId: string }>(
        `SELECT v.id AS variantId, i.category_id AS categoryId FROM items i CROSS JOIN item_variants v ON v.item_id = i.id
         WHERE i.category_id IN (SELECT target_id FROM commission_rules WHERE scope = 'CATEGORY' AND ${ruleApplies})`,
      )
      .map(({ variantId, categoryId }) => [variantId, categoryId]),
  );

interface SoldLine extends SoldWork {
  id: string;
  saleAt: string;
}

/** Completes the line itself: a copy of each takes longer than to read it. */
function soldWork(categories: ReadonlyMap<string, string>, line: SoldLine): SoldWork {
  line.categoryId = categories.get(line.variantId) ?? null;
  return line;
}

const paysWorkshopOrder = (database: AppDatabase): string =>
  hasTable(database, 'service_orders')
    ? ['sale_id', 'prepaid_sale_id']
        .map((sale) => `EXISTS (SELECT 1 FROM service_orders WHERE ${sale} = sales.id AND kind IN ${workshopKindsSql})`)
        .join(' OR ')
    : '0';

/**
 * The lines of completed sales that name who did the work. What a customer declined was never billed, so it is in none.
 * Each sale is asked once whether it paid for an order, not once a line.
 */
const soldLines = (database: AppDatabase, ...columns: string[]): string => `
  WITH s AS MATERIALIZED (
    SELECT id, number, at, ${paysWorkshopOrder(database)} AS pays_order
    FROM sales WHERE at >= ? AND at <= ? AND location_id IS coalesce(?, location_id) AND status = 'COMPLETED' ORDER BY at)
  SELECT ${[soldLine, ...columns].join(', ')} FROM s CROSS JOIN sale_items l ON l.sale_id = s.id
  WHERE l.staff_user_id IS NOT NULL`;

const soldLine = `l.id, s.at AS saleAt, l.promotion_id AS promotionId, iif(l.promotion_id IS NULL, NULL, l.sale_id) AS saleId,
  l.staff_user_id AS staffUserId, l.variant_id AS variantId, l.qty_milli AS qtyMilli,
  l.refunded_qty_milli AS refundedQtyMilli, l.total - l.tax AS value,
  s.pays_order AND NOT ${isLabourSql} AS isOrderPart`;
