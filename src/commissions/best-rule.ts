import type { Row } from '../core/schema/contract.ts';

/** One that is neither switched off nor deleted. */
export type CommissionRule = Row<'commission_rules'>;

/** Who did what: all that a rule can ask for. */
export interface CommissionedWork {
  staffUserId: string;
  variantId: string;
  categoryId: string | null;
}

/** The most special rule: one service goes before a category, that before all; within each, one person before everybody. */
export function bestCommissionRule(rules: readonly CommissionRule[], work: CommissionedWork): CommissionRule | null {
  let best: CommissionRule | null = null;
  let bestScore = 0;
  for (const rule of rules) {
    const score = scoreOf(rule, work);
    const isNewer = best !== null && rule.updated_at > best.updated_at;
    if (score > bestScore || (score === bestScore && isNewer)) [best, bestScore] = [rule, score];
  }
  return best;
}

/** 0 for a rule that has nothing to say about this work. */
function scoreOf(rule: CommissionRule, { staffUserId, variantId, categoryId }: CommissionedWork): number {
  const { scope, target_id: target, staff_user_id: person } = rule;
  if (person !== null && person !== staffUserId) return 0;
  const forPerson = person === null ? 0 : 1;
  if (scope === 'VARIANT' && target === variantId) return 6 + forPerson;
  if (scope === 'CATEGORY' && target !== null && target === categoryId) return 4 + forPerson;
  return scope === 'ALL' ? 2 + forPerson : 0;
}
