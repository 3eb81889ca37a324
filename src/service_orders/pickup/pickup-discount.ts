import type { SupervisorApproval } from '../../core/approval.ts';
import { writeAuditLog } from '../../core/audit.ts';
import { invalidError } from '../../core/errors.ts';
import { groupThousands } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { trimOrNull } from '../../core/texts.ts';
import { authorizeDiscount } from '../../pos/discount-approval.ts';
import { freeServiceLabel, type OrderDiscount } from '../../pos/order-payment-summary.ts';
import { staffName } from '../../staff/staff-names.ts';
import type { OrderBill } from '../bill/order-bill.ts';
import type { StoredDiscount } from '../bill/order-discount.ts';
import { addServiceOrderEvent, type ServiceOrder } from '../order-records.ts';

/** Who answers for what a bill takes off: whoever agreed to it before, or who may give it now. Null where that is nothing. */
export function authorizeReduction(
  context: RequestContext,
  { subtotal, freeAmount, discountAmount }: OrderBill,
  typed: OrderDiscount | null,
  agreed: StoredDiscount | null,
  credentials: SupervisorApproval | null,
): string | null {
  const { userId } = context.session;
  const rest = subtotal - freeAmount;
  if (typed?.discount) {
    const { type, value } = typed.discount;
    if (type === 'AMOUNT' && value > rest) {
      throw invalidError(`Diskon melebihi tagihan (paling banyak Rp ${groupThousands(rest)})`);
    }
    if (trimOrNull(typed.reason) === null) throw invalidError('Isi alasan diskon');
  }
  if (discountAmount < 1) return freeAmount > 0 ? userId : null;
  return typed ? authorizeDiscount(context, discountAmount, rest, credentials) : agreed?.approvedBy || userId;
}

/** Keeps in the order's history what was given at its pickup, by whose word and why. */
export function recordPickupDiscount(
  context: RequestContext,
  order: ServiceOrder,
  { discount, reason }: OrderDiscount,
  amount: number,
  approvedBy: string | null,
  at: string,
): void {
  const { database, session } = context;
  const supervisor = approvedBy === session.userId ? null : staffName(database, approvedBy);
  const why = `Diskon Rp ${groupThousands(amount)}: ${reason?.trim()}`;
  addServiceOrderEvent(context, order.id, { at, note: supervisor !== null ? `${why} (disetujui ${supervisor})` : why });
  writeAuditLog(database, session.userId, 'DISCOUNT', 'service_orders', {
    entityId: order.id,
    after: { ...discount, amount, reason: reason?.trim(), approvedBy },
    note: why,
  });
}

/** What came off, as the order's history tells it after the sale. */
export function reductionText({ kind }: ServiceOrder, { discountAmount, freeAmount }: OrderBill): string {
  const given = discountAmount > 0 && ` · diskon Rp ${groupThousands(discountAmount)}`;
  const free = freeAmount > 0 && ` · ${freeServiceLabel(kind).toLowerCase()} Rp ${groupThousands(freeAmount)}`;
  return [given, free].filter(Boolean).join('');
}
