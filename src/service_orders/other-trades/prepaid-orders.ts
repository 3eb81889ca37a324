import type { DiscountValue } from '../../catalog/pricing/cart-totals.ts';
import { groupBy } from '../../core/group-by.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { sumOf } from '../../core/sum-of.ts';
import { checkSaleReturn, type ReturnLine } from '../../sales/sale-return-check.ts';
import { billServiceOrder, ownTextOf } from '../bill/order-bill.ts';
import { paymentStateOf, type ServiceOrderPaymentState, saleRefOf } from '../bill/payment-state.ts';
import { catchAllVariantId, catchAllVariantIds } from '../catch-all-variants.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';
import { quotaQtyUsed } from './laundry-quota.ts';

/** An order that a sale has paid beforehand, compared with what that sale billed. */
export function prepaidOrderState(
  context: RequestContext,
  order: ServiceOrder,
  sale: Row<'sales'>,
  lines: readonly OrderLine[],
  { typedDiscount = null, useQuota }: { typedDiscount?: DiscountValue | null; useQuota?: boolean },
): ServiceOrderPaymentState {
  const { database } = context;
  const catchAlls = catchAllVariantIds(database);
  const items = database.selectAll<Row<'sale_items'>>('SELECT * FROM sale_items WHERE sale_id = ? ORDER BY rowid', [
    sale.id,
  ]);
  const { extraLines, returned } = compareWithSale(
    groupBy(lines, (line) =>
      keyOf(line.variant_id ?? catchAllVariantId(database, 'NONE'), line.unit_price, ownTextOf(line, catchAlls)),
    ),
    groupBy(items, ({ variant_id, unit_price, note }) => keyOf(variant_id, unit_price, note)),
  );
  const extras =
    extraLines.length > 0 ? billServiceOrder(context, order, extraLines, { discount: typedDiscount, useQuota }) : null;
  const extrasAmount = extras?.quote.grandTotal ?? 0;
  const reduced = returned.length > 0 ? checkSaleReturn(database, sale.id, returned) : null;
  const difference = extrasAmount - (reduced?.total ?? 0);
  const paidAmount = sale.grand_total - sale.refunded_total;
  return paymentStateOf(order, {
    mode: 'PREPAID',
    billedTotal: paidAmount + difference,
    hasTax: sale.tax_total > 0,
    paidAmount,
    dueAmount: Math.max(0, difference),
    overpaidAmount: Math.max(0, -difference),
    manualDiscountAmount: extras?.discountAmount ?? 0,
    quotaQtyMilli: quotaQtyUsed(extras?.quota ?? null),
    extrasAmount,
    prepaidSale: saleRefOf(sale),
    extraLines,
    reductions: (reduced?.lines ?? []).map(({ item, qtyMilli, amount }) => ({
      saleItemId: item.id,
      name: item.name_snapshot,
      qtyMilli,
      amount,
    })),
  });
}

const keyOf = (variantId: string, unitPrice: number, text: string | null): string =>
  [variantId, unitPrice, text ?? ''].join('|');

type SoldItem = Pick<Row<'sale_items'>, 'id' | 'qty_milli' | 'refunded_qty_milli'>;

/** What the order has beyond the sale, and what the sale has beyond the order. The last items go back first. */
function compareWithSale(
  lines: ReadonlyMap<string, readonly OrderLine[]>,
  items: ReadonlyMap<string, readonly SoldItem[]>,
): { extraLines: OrderLine[]; returned: ReturnLine[] } {
  const extraLines = [...lines].flatMap(([key, alike]) => {
    const extra = orderedMilli(alike) - billedMilli(items.get(key));
    const [first] = alike;
    return first && extra > 0 ? [{ ...first, id: `${first.id}-extra`, qty_milli: extra }] : [];
  });
  const returned = [...items].flatMap(([key, sold]) => {
    let surplus = billedMilli(sold) - orderedMilli(lines.get(key));
    return sold.toReversed().flatMap((item): ReturnLine[] => {
      const qtyMilli = Math.min(billedMilli([item]), surplus);
      if (qtyMilli <= 0) return [];
      surplus -= qtyMilli;
      return [{ saleItemId: item.id, qtyMilli, restock: true }];
    });
  });
  return { extraLines, returned };
}

const orderedMilli = (lines: readonly OrderLine[] = []): number => sumOf(lines.map(({ qty_milli }) => qty_milli));

const billedMilli = (items: readonly SoldItem[] = []): number =>
  sumOf(items.map(({ qty_milli, refunded_qty_milli }) => qty_milli - refunded_qty_milli));
