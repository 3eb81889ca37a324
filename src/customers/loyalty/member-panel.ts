import type { RequestContext } from '../../core/request-context.ts';
import { loyaltySnapshot } from './loyalty-snapshot.ts';
import { type UsableVoucher, usableVouchers } from './loyalty-vouchers.ts';

/** How a customer stands in the store's programme. */
export interface MemberPanel {
  tierName: string | null;
  points: number;
  /** In Rupiah. */
  pointsValue: number;
  vouchers: UsableVoucher[];
}

/** Null while the programme doesn't run. */
export function memberPanel(context: RequestContext, customerId: string): MemberPanel | null {
  const { enabled, customer } = loyaltySnapshot(context.database, customerId);
  if (!enabled || !customer) return null;
  const { tierName, points, pointsValue } = customer;
  return { tierName, points, pointsValue, vouchers: usableVouchers(context, customerId) };
}
