import type { QuoteRequest, SaleLineInput } from '../catalog/pricing/quote.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import type { Cart } from './cart.ts';
import type { FeeEntry } from './fee-kinds.ts';
import { feeVariantId } from './fee-variants.ts';

/** The cart as pricing and the sale take it: first its goods, then its fees, which take no discount. */
export function cartQuoteRequest(
  database: AppDatabase,
  { lines, fees, discount, customerId, couponText }: Cart,
): QuoteRequest {
  // Field by field: a cart says nothing of prices, whatever else its lines carry.
  const goodsLines = lines.map(({ variantId, uomId, qtyMilli, discount }, index) => ({
    key: `l${index}`,
    variantId,
    uomId,
    qtyMilli,
    discount,
  }));
  const feeLines = fees.map((fee, index) => feeQuoteLine(database, fee, index));
  return {
    lines: [...goodsLines, ...feeLines],
    // Two records of one person may have become one since the customer was chosen.
    customerId: customerId && resolveMergedCustomer(database, customerId),
    cartDiscount: discount,
    couponCode: couponText,
    promotionExcludedKeys: new Set(feeLines.map(({ key }) => key)),
  };
}

const feeQuoteLine = (database: AppDatabase, { kind, amount, note }: FeeEntry, index: number): SaleLineInput => ({
  key: `fee:${index}`,
  variantId: feeVariantId(database, kind),
  qtyMilli: 1000,
  priceOverride: amount,
  note,
});
