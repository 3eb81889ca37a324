import { ownWorkOf } from '../core/access.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { changeOrderLines } from '../service_orders/change-order-lines.ts';
import type { OrderLineInput } from '../service_orders/order-line-input.ts';
import { getServiceOrderRow, requireLine, serviceOrderLines } from '../service_orders/order-records.ts';
import { forSameMechanic, plainLine } from './picked-line.ts';

/** Notes what a mechanic has found besides. The cashier gives it a price, and only then the customer is asked. */
export function recordFinding(context: RequestContext, orderId: string, text: string): void {
  const description = text.trim();
  if (description.length < 3) throw invalidError('Tulis temuan (minimal 3 huruf)', 'text');
  if (getServiceOrderRow(context.database, orderId).kind !== 'WORKSHOP') {
    throw invalidError('Temuan hanya untuk order bengkel');
  }
  changeOrderLines(context, orderId, { add: [findingLine(context, description)] });
}

/** Whoever has found it will do the work. */
export const findingLine = ({ session }: RequestContext, description: string): OrderLineInput => ({
  ...plainLine,
  variantId: null,
  description,
  unitPrice: 0,
  staffUserId: ownWorkOf(session),
  needsPrice: true,
});

/**
 * Gives a finding its price, by saying what it is: stock and commission go by that. A package takes its place with all that
 * comes along. Whoever has found it goes on with it.
 */
export function priceFinding(
  context: RequestContext,
  orderId: string,
  lineId: string,
  [work, ...parts]: readonly OrderLineInput[],
): void {
  if (!work) throw invalidError('Pilih jasa atau part');
  const { description, needs_price } = requireLine(serviceOrderLines(context.database, orderId), lineId);
  if (needs_price !== 1) throw invalidError(`"${description}" sudah diberi harga`);
  changeOrderLines(context, orderId, { change: [{ id: lineId, ...forSameMechanic(work) }], add: parts });
}
