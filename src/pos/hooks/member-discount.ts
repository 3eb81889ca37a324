import type { QuoteRequest } from '../../catalog/pricing/quote.ts';
import type { HookQuoteExtras, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { findLoyaltyTier, isLoyaltyEnabled, loadLoyaltySettings } from '../../customers/loyalty/loyalty-settings.ts';
import { discountableLines } from './discountable-lines.ts';

/** What a member's tier takes off, as one more promotion: a better one goes before it. */
export const memberDiscountHook: SaleHook = { quoteExtras: memberTierPromotion };

function memberTierPromotion({ database }: RequestContext, request: QuoteRequest): HookQuoteExtras | null {
  if (!request.customerId || !isLoyaltyEnabled(database)) return null;
  const member = database.selectOne<{ tier: string | null }>(
    'SELECT tier FROM customers WHERE id = ? AND deleted_at IS NULL',
    [request.customerId],
  );
  const tier = findLoyaltyTier(loadLoyaltySettings(database), member?.tier ?? null);
  if (!tier || tier.discountBps <= 0) return null;
  return {
    promotions: [
      {
        id: `tier:${tier.code}`,
        name: `Diskon member ${tier.name}`,
        type: 'PERCENT_OFF',
        scope: 'VARIANT',
        targetIds: new Set(discountableLines(database, request).map(({ variantId }) => variantId)),
        value: tier.discountBps,
      },
    ],
  };
}
