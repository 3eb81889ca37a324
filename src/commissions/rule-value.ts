import { formatRupiah } from '../core/formats.ts';
import { percentTextToBps } from '../core/percent-text.ts';

/** A share of what the customer paid, in basis points, or an amount for each unit. */
export type CommissionType = 'PERCENT' | 'AMOUNT';

interface RuleValue {
  type: string;
  value: number;
}

/** "12.5%" or "Rp5.000/unit" */
export const formatRuleValue = ({ type, value }: RuleValue): string =>
  type === 'PERCENT' ? `${value / 100}%` : `${formatRupiah(value)}/unit`;

/** What somebody typed as the value of a rule; null when it is none. */
export function parseRuleValue(text: string, type: CommissionType): number | null {
  if (text.trim() === '') return null;
  if (type === 'PERCENT') return percentTextToBps(text);
  const digits = text.replaceAll('.', '');
  return /^\d+$/.test(digits) ? Number(digits) : null;
}
