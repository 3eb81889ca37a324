import { writeAuditLog } from '../../core/audit.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, invalidError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { underClaims } from '../../sync/claims.ts';
import { getLiveCustomer } from '../customer-view.ts';
import { pointsClaim } from '../spending-claims.ts';
import { addCustomerCredit } from '../store-credit.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty-points.ts';
import { requireLoyaltyActive } from './loyalty-settings.ts';

interface PointsRedeemed {
  id: string;
  points: number;
  /** What they were worth, in Rupiah. */
  value: number;
  pointsLeft: number;
  creditBalance: number;
}

/** A member turns points into store credit, which pays at the counter. */
export const redeemPointsToBalance = (
  context: RequestContext,
  customerId: string,
  points: number,
): Promise<PointsRedeemed> =>
  underClaims(context.services, [pointsClaim(context.database, customerId)], () =>
    runInTransaction(context.database, () => turnIntoBalance(context, customerId, points)),
  );

function turnIntoBalance(context: RequestContext, customerId: string, points: number): PointsRedeemed {
  const { database, session } = context;
  const { minRedeem, redeemValue } = requireLoyaltyActive(database);
  getLiveCustomer(database, customerId);
  if (points < 1) throw invalidError('Jumlah poin tidak valid', 'points');
  if (points < minRedeem) throw invalidError(`Minimal penukaran ${minRedeem} poin`, 'points');
  const balance = loyaltyPointsBalance(database, customerId);
  if (balance < points) {
    throw new AppError('INSUFFICIENT_POINTS', `Poin tidak cukup (sisa ${balance} poin)`, undefined, 'points');
  }

  const id = uuidV7();
  const value = points * redeemValue;
  const cause = { customerId, refType: 'loyalty_redeem', refId: id, note: `Tukar ${points} poin`, at: nowIso() };
  const pointsLeft = addLoyaltyPoints(context, { ...cause, kind: 'REDEEM', points: -points });
  const creditBalance = addCustomerCredit(context, { ...cause, kind: 'TOPUP', amount: value });
  writeAuditLog(database, session.userId, 'CREATE', 'loyalty_ledger', {
    entityId: id,
    after: { customerId, points, value },
    note: cause.note,
  });
  return { id, points, value, pointsLeft, creditBalance };
}
