import { invalidError } from '../../core/errors.ts';
import { groupThousands } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { creditLeftOf } from '../../customers/store-credit.ts';
import { postRefund, type RefundResult } from '../../sales/refund-sale.ts';
import type { ServiceOrderPaymentState } from '../bill/payment-state.ts';
import type { ServiceOrder } from '../order-records.ts';
import type { Settlement } from '../pickup/pick-up-order.ts';
import { type PickupTerms, sellOrderLines } from '../pickup/sell-order-lines.ts';

/** A sale paid the order beforehand: what has left the order since goes back, what was added is sold. */
export function settlePrepaidOrder(
  context: RequestContext,
  order: ServiceOrder,
  { prepaidSale, reductions, extraLines, extrasAmount }: ServiceOrderPaymentState,
  terms: PickupTerms,
  now: string,
): Settlement {
  const { number, customer_id: customerId } = order;
  if (terms.discount?.discount && extraLines.length === 0) {
    throw invalidError('Order ini sudah dibayar lunas — tidak ada tagihan yang bisa didiskon');
  }
  const refund =
    prepaidSale && reductions.length > 0
      ? postRefund(
          context,
          {
            saleId: prepaidSale.id,
            items: reductions.map(({ saleItemId, qtyMilli }) => ({ saleItemId, qtyMilli, restock: true })),
            method: 'STORE_CREDIT',
            reason: `Lebih bayar order ${number} (berat / layanan berkurang)`,
            idempotencyKey: `${terms.idempotencyKey}-lebih`,
          },
          context.session.userId,
        )
      : null;
  const paidBack = refund?.refundedAmount ?? 0;
  const story = [`sudah lunas ${prepaidSale?.number}`];
  if (extraLines.length === 0) return settlement(null, story, refund, paidBack);

  const credit = creditLeftOf(context.database, customerId, Math.min(paidBack, extrasAmount));
  const extras = { lines: extraLines, free: 0, agreed: null, credit, note: `Order ${number} (tambahan setelah lunas)` };
  const { sale, reduction } = sellOrderLines(context, order, extras, terms, now);
  story.push(`kurang bayar Rp ${groupThousands(sale.grandTotal)}: ${sale.number}${reduction}`);
  return settlement(sale, story, refund, paidBack - credit);
}

function settlement(
  sale: Settlement['sale'],
  story: readonly string[],
  refund: RefundResult | null,
  excess: number,
): Settlement {
  const returned = refund ? [`lebih bayar Rp ${groupThousands(refund.total)}: ${refund.number}`] : [];
  return { sale, story: `Diambil (${[...story, ...returned].join('; ')})`, excess };
}
