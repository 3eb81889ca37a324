import { bestCommissionRule, type CommissionedWork, type CommissionRule } from './best-rule.ts';
import { type PackageCommissionBasis, redeemedValue } from './other-trades/session-packages.ts';
import { proportionOf } from './proportion.ts';

/** A line of a sale, with who did the work. */
export interface SoldWork extends CommissionedWork {
  promotionId: string | null;
  /** Only needed, and only read, where a promotion took part. */
  saleId: string | null;
  /** A part that went into a vehicle: the workshop decides whether its mechanics earn on those too. */
  isOrderPart: boolean;
  qtyMilli: number;
  refundedQtyMilli: number;
  /** What the customer paid for all of it, without tax. */
  value: number;
}

/** All that decides about commissions, besides the work itself. */
export interface CommissionTerms {
  rules: readonly CommissionRule[];
  commissionOnParts: boolean;
  packages: PackageCommissionBasis | null;
}

export interface EarnedCommission {
  /** The value that the commission is a share of: what was returned is left out. */
  base: number;
  rule: CommissionRule | null;
  commission: number;
}

export function earnedCommission(terms: CommissionTerms, work: SoldWork): EarnedCommission {
  const { packages } = terms;
  // Who sells a package of visits earns nothing yet: whoever does the work will.
  if (packages?.saleVariantIds.has(work.variantId)) return { base: 0, rule: null, commission: 0 };
  const { value, qtyMilli, refundedQtyMilli, isOrderPart } = work;
  const netQtyMilli = Math.max(0, qtyMilli - refundedQtyMilli);
  const ownBase = qtyMilli < 1 ? 0 : proportionOf(value, netQtyMilli, qtyMilli);
  const base = ownBase + (packages ? redeemedValue(packages, work, netQtyMilli) : 0);
  const rule = bestCommissionRule(rulesFor(terms, isOrderPart), work);
  return { base, rule, commission: ruleCommission(rule, base, netQtyMilli) };
}

/** Those that may pay for it: a rule for everything leaves parts of orders out, unless the workshop wants them in. */
export const rulesFor = (
  { rules, commissionOnParts }: Pick<CommissionTerms, 'rules' | 'commissionOnParts'>,
  isOrderPart: boolean,
): readonly CommissionRule[] =>
  isOrderPart && !commissionOnParts ? rules.filter(({ scope }) => scope !== 'ALL') : rules;

function ruleCommission(rule: CommissionRule | null, base: number, netQtyMilli: number): number {
  if (!rule) return 0;
  return rule.type === 'PERCENT' ? proportionOf(base, rule.value, 10_000) : proportionOf(rule.value, netQtyMilli, 1000);
}
