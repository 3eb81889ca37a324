import type { AppDatabase } from '../core/database/database.ts';
import type { Progress } from '../core/long-work.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isoUtc } from '../core/time.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import type { CommissionRule } from './best-rule.ts';
import { type CommissionTerms, type EarnedCommission, earnedCommission, type SoldWork } from './line-commission.ts';
import { packageCommissionBasis } from './other-trades/session-packages.ts';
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
}

/** What somebody earned between two times, both included, line by line in the order of the sales. */
export function commissionSaleItems(
  { database }: RequestContext,
  from: string,
  to: string,
  staffUserId: string,
): CommissionLine[] {
  const terms = commissionTerms(database);
  const sold = database.selectAll<SoldWork & Omit<CommissionLine, 'base' | 'ruleText' | 'commission'>>(
    `SELECT ${soldWork}, l.id, s.number AS saleNumber, s.at AS saleAt, l.name_snapshot AS itemName
     ${soldWorkSource} AND l.staff_user_id = ? ORDER BY s.at, l.rowid`,
    [from, to, staffUserId],
  );
  return sold.map((line) => {
    const { id, saleNumber, saleAt, itemName, qtyMilli, refundedQtyMilli } = line;
    const { base, rule, commission } = earnedCommission(terms, line);
    const ruleText = rule && formatRuleValue(rule);
    return { id, saleNumber, saleAt, staffUserId, itemName, qtyMilli, refundedQtyMilli, base, ruleText, commission };
  });
}

/** What somebody did and earned in a period. */
export interface CommissionSum {
  lineCount: number;
  /** Without what was returned. */
  qtyMilli: number;
  baseTotal: number;
  commissionTotal: number;
}

const dayMs = 86_400_000;

/** The sums of all staff by their ids, in the order of their first work. A year is read day by day, and sales pass in between. */
export function* commissionSums(
  { database }: RequestContext,
  from: string,
  to: string,
): Generator<Progress, Map<string, CommissionSum>, void> {
  const terms = commissionTerms(database);
  const sums = new Map<string, CommissionSum>();
  const total = Math.ceil((Date.parse(to) - Date.parse(from)) / dayMs);
  let start = from;
  for (let done = 1; start <= to; done++) {
    const nextStart = isoUtc(new Date(Date.parse(start) + dayMs));
    const end = isoUtc(new Date(Date.parse(nextStart) - 1));
    const sold = database.selectAll<SoldWork>(`SELECT ${soldWork} ${soldWorkSource} ORDER BY s.at, l.rowid`, [
      start,
      end < to ? end : to,
    ]);
    for (const work of sold) addTo(sums, work, earnedCommission(terms, work));
    start = nextStart;
    yield { done, total };
  }
  return sums;
}

function addTo(sums: Map<string, CommissionSum>, work: SoldWork, { base, commission }: EarnedCommission): void {
  const { staffUserId, qtyMilli, refundedQtyMilli } = work;
  const sum = sums.get(staffUserId) ?? { lineCount: 0, qtyMilli: 0, baseTotal: 0, commissionTotal: 0 };
  sums.set(staffUserId, {
    lineCount: sum.lineCount + 1,
    qtyMilli: sum.qtyMilli + qtyMilli - refundedQtyMilli,
    baseTotal: sum.baseTotal + base,
    commissionTotal: sum.commissionTotal + commission,
  });
}

const commissionTerms = (database: AppDatabase): CommissionTerms => ({
  rules: database.selectAll<CommissionRule>(
    'SELECT * FROM commission_rules WHERE deleted_at IS NULL AND active = 1 ORDER BY rowid',
  ),
  commissionOnParts: workshopSettings(database).commissionOnParts,
  packages: packageCommissionBasis(database),
});

/** The lines of completed sales that name who did the work. What a customer declined was never billed, so it is in none. */
const soldWorkSource = `
  FROM sales s JOIN sale_items l ON l.sale_id = s.id
    JOIN item_variants v ON v.id = l.variant_id JOIN items i ON i.id = v.item_id
  WHERE s.at >= ? AND s.at <= ? AND s.status = 'COMPLETED' AND l.staff_user_id IS NOT NULL`;

const paysWorkshopOrder = ['sale_id', 'prepaid_sale_id']
  .map((sale) => `EXISTS (SELECT 1 FROM service_orders WHERE ${sale} = s.id AND kind IN ('WORKSHOP', 'WARRANTY'))`)
  .join(' OR ');

const soldWork = `s.id AS saleId, l.staff_user_id AS staffUserId, l.variant_id AS variantId, i.category_id AS categoryId,
  l.promotion_id AS promotionId, l.qty_milli AS qtyMilli, l.refunded_qty_milli AS refundedQtyMilli, l.total - l.tax AS value,
  i.item_type <> 'SERVICE' AND (${paysWorkshopOrder}) AS isOrderPart`;
