import * as v from 'valibot';
import { formatQtyMilli } from '../core/formats.ts';
import { filledText, readList } from '../core/json.ts';
import { bpsToPercentText } from '../core/percent-text.ts';

/** "1,5 kg"; pieces go without saying. */
export const receiptQuantity = (qtyMilli: number, unitCode: string | null): string =>
  formatQtyMilli(qtyMilli) + (unitCode && unitCode !== 'pcs' ? ` ${unitCode}` : '');

/** "PPN 12,5% (inklusif)" */
export function taxLineLabel(rateBps: number, inclusive: boolean, label: string): string {
  const rate = rateBps < 1 ? '' : ` ${bpsToPercentText(rateBps)}%`;
  return `${label.trim() || 'PPN'}${rate} (${inclusive ? 'inklusif' : 'eksklusif'})`;
}

const tierPrefix = 'tier:';

export const isTierDiscount = (promotionId: string | null): promotionId is string =>
  promotionId?.startsWith(tierPrefix) === true;

/** Names the member's tier where that gave the discount. A tier that the store has since dropped shows its code. */
export function lineDiscountLabel(promotionId: string | null, tierNames: ReadonlyMap<string, string>): string {
  if (!isTierDiscount(promotionId)) return 'Diskon';
  const code = promotionId.slice(tierPrefix.length);
  return `Diskon member ${tierNames.get(code) ?? code}`;
}

const namedOption = v.object({ name: filledText });

/** The options that were chosen with a sold line. */
export const modifierNames = (modifiersJson: string | null): string[] =>
  readList(modifiersJson, namedOption).map(({ name }) => name);
