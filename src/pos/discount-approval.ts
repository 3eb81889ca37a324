import type { PriceQuote } from '../catalog/pricing/quote.ts';
import { hasPermission } from '../core/access.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import type { Permission } from '../core/config/roles.ts';
import { AppError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { checkCashierDiscountLimit, isAboveLimit } from './discount-limit.ts';

/** How a sale's discounts may be allowed when they are more than the cashier can give. */
export interface DiscountApproval {
  /** Who has allowed them before; nothing is checked again then. */
  discountApprovedBy?: string | null;
  /** Whether a supervisor may allow them now. */
  allowSupervisorApproval?: boolean;
  supervisorCredentials?: SupervisorApproval | null;
}

/** Refuses discounts that nobody may give, and tells who answers for those that needed somebody. */
export function requireDiscountRight(
  context: RequestContext,
  quote: PriceQuote,
  maxBps: number,
  { discountApprovedBy, allowSupervisorApproval = false, supervisorCredentials = null }: DiscountApproval,
): string | null {
  const { exceedsLimit, hasManualDiscount } = checkCashierDiscountLimit(quote, maxBps);
  if (!hasManualDiscount) return null;
  if (discountApprovedBy) return discountApprovedBy;
  if (!hasPermission(context, 'sales.discount')) {
    throw new AppError('FORBIDDEN', 'Anda tidak memiliki hak memberi diskon manual');
  }
  if (!exceedsLimit) return null;
  if (allowSupervisorApproval) {
    return requireSupervisorApproval(context, 'sales.discount.unlimited', supervisorCredentials);
  }
  if (!hasPermission(context, 'sales.discount.unlimited')) {
    throw new AppError(
      'APPROVAL_REQUIRED',
      'Diskon melebihi batas kasir — butuh persetujuan supervisor (lakukan di desktop)',
    );
  }
  return null;
}

/** Who answers for a discount that is agreed before the sale, such as that of a service order. */
export function authorizeDiscount(
  context: RequestContext,
  amount: number,
  base: number,
  approval: SupervisorApproval | null,
): string {
  return requireSupervisorApproval(context, discountPermission(context, amount, base), approval);
}

/** The right that such a discount takes. */
export function discountPermission(context: RequestContext, amount: number, base: number): Permission {
  const { max_cashier_discount_bps: maxBps } = requireBusinessProfile(context);
  return isAboveLimit(amount, base, maxBps) ? 'sales.discount.unlimited' : 'sales.discount';
}
