import { ownWorkOf } from '../core/access.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { changeOrderLines } from '../service_orders/change-order-lines.ts';
import { getServiceOrderRow } from '../service_orders/order-records.ts';

/** Notes what a mechanic has found besides. The cashier gives it a price, and only then the customer is asked. */
export function recordFinding(context: RequestContext, orderId: string, text: string): void {
  const description = text.trim();
  if (description.length < 3) throw invalidError('Tulis temuan (minimal 3 huruf)', 'text');
  if (getServiceOrderRow(context.database, orderId).kind !== 'WORKSHOP') {
    throw invalidError('Temuan hanya untuk order bengkel');
  }
  const finding = {
    variantId: null,
    description,
    qtyMilli: 1000,
    unitPrice: 0,
    staffUserId: ownWorkOf(context.session),
    needsPrice: true,
    packageVariantId: null,
    packageName: null,
  };
  changeOrderLines(context, orderId, { add: [finding] });
}
