import { type FoundCode, findVariantByCode } from '../catalog/catalog-search.ts';
import type { RequestContext } from '../core/request-context.ts';
import { findMemberByCode } from '../customers/loyalty/member-card.ts';

/** Goods go before a member whose card has the same number. */
type ScannedCode = { goods: FoundCode } | { member: { id: string; name: string } };

export function findScannedCode(context: RequestContext, code: string): ScannedCode | null {
  const goods = findVariantByCode(context, code);
  if (goods) return { goods };
  const member = findMemberByCode(context.database, code);
  return member && { member };
}
