import type { PriceQuote } from '../catalog/pricing/quote.ts';
import { hasPermission } from '../core/access.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../core/approval.ts';
import { AppError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { checkCashierDiscountLimit, manualDiscounts } from './discount-limit.ts';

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
  { discountApprovedBy, allowSupervisorApproval = false, supervisorCredentials = null }: DiscountApproval,
): string | null {
  const discounts = manualDiscounts(quote);
  if (discounts.length === 0) return null;
  if (discountApprovedBy) return discountApprovedBy;
  if (!hasPermission(context, 'sales.discount')) {
    throw new AppError('FORBIDDEN', 'Anda tidak memiliki hak memberi diskon manual');
  }
  const permission = checkCashierDiscountLimit(context, discounts);
  if (permission === 'sales.discount') return null;
  if (allowSupervisorApproval) return requireSupervisorApproval(context, permission, supervisorCredentials);
  if (!hasPermission(context, permission)) {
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
  return requireSupervisorApproval(context, checkCashierDiscountLimit(context, [{ amount, base }]), approval);
}
