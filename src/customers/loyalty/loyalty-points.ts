import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { invalidError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { isModuleOn } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import { mergedCustomerIds, resolveMergedCustomer } from '../merged-customers.ts';
import { findLoyaltyTier, type LoyaltySettings, loadLoyaltySettings } from './loyalty-settings.ts';

interface PointsBooking {
  customerId: string;
  /** Signed: points that are spent or taken back are negative. */
  points: number;
  kind: 'EARN' | 'REDEEM' | 'EXPIRE' | 'ADJUST' | 'REVERSAL';
  /** What caused the booking, such as "sale", and its id. */
  refType: string;
  refId?: string | null;
  note: string;
  /** When the points count from; now by default. */
  at?: string;
  /** An id of the caller's own makes a second booking impossible. */
  id?: string;
}

/**
 * Books points and gives the new balance. It belongs into the caller's transaction, and the caller has made sure that
 * there are enough: taking back the points of a voided sale may well lead below 0.
 */
export function addLoyaltyPoints({ database, session }: RequestContext, booking: PointsBooking): number {
  const { points, kind, refType, refId, note } = booking;
  if (points === 0) throw invalidError('Jumlah poin tidak valid');
  const customerId = resolveMergedCustomer(database, booking.customerId);
  const now = nowIso();
  insertRow(database, 'loyalty_ledger', {
    id: booking.id ?? uuidV7(),
    customer_id: customerId,
    at: booking.at ?? now,
    points,
    kind,
    ref_type: refType,
    ref_id: refId,
    note,
    user_id: session.userId,
    created_at: now,
  });
  const balance = loyaltyPointsBalance(database, customerId);
  updateWhere(database, 'customers', { points: balance }, 'id = ?', [customerId]);
  return balance;
}

export function loyaltyPointsBalance(database: AppDatabase, customerId: string): number {
  const row = database.selectOne<{ total: number }>(
    'SELECT coalesce(sum(points), 0) AS total FROM loyalty_ledger WHERE customer_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(mergedCustomerIds(database, customerId))],
  );
  return row?.total ?? 0;
}

/** What one cause, such as a sale, has added to a customer's points so far. */
export function loyaltyPointsByRef(
  database: AppDatabase,
  { customerId, refType, refId }: Pick<PointsBooking, 'customerId' | 'refType'> & { refId: string },
): number {
  const row = database.selectOne<{ total: number }>(
    `SELECT coalesce(sum(points), 0) AS total FROM loyalty_ledger
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND ref_type = ? AND ref_id = ?`,
    [JSON.stringify(mergedCustomerIds(database, customerId)), refType, refId],
  );
  return row?.total ?? 0;
}

/** The points that a purchase earns, whether it is shown or booked. Parts of a point are lost. */
export function pointsEarned(settings: LoyaltySettings, tierCode: string | null, spent: number): number {
  if (!settings.enabled || spent < 1 || spent < settings.minSpend) return 0;
  return Math.floor((spent * multiplierOf(settings, tierCode)) / (settings.earnPerRupiah * 10_000));
}

const multiplierOf = (settings: LoyaltySettings, tierCode: string | null): number =>
  findLoyaltyTier(settings, tierCode)?.multiplierBps ?? 10_000;

/** What a screen shows of the programme, and of one member in it. */
interface LoyaltySnapshot {
  /** The store uses the loyalty module at all. */
  active: boolean;
  /** The module is on and the programme runs. */
  enabled: boolean;
  redeemValue: number;
  minRedeem: number;
  earnPerRupiah: number;
  expiryMonths: number;
  customer: {
    name: string;
    points: number;
    tier: string | null;
    tierName: string | null;
    multiplierBps: number;
    pointsValue: number;
    /** What the given amount would earn. */
    earnPreview: number;
  } | null;
}

export function loyaltySnapshot(database: AppDatabase, customerId: string | null, amount = 0): LoyaltySnapshot {
  const settings = loadLoyaltySettings(database);
  const active = isModuleOn(database, 'loyalty');
  const enabled = active && settings.enabled;
  const { redeemValue, minRedeem, earnPerRupiah, expiryMonths } = settings;
  const programme = { active, enabled, redeemValue, minRedeem, earnPerRupiah, expiryMonths };
  const member = database.selectOne<Pick<Row<'customers'>, 'name' | 'tier'>>(
    'SELECT name, tier FROM customers WHERE id = ?',
    [customerId],
  );
  if (customerId === null || !member) return { ...programme, customer: null };
  const points = loyaltyPointsBalance(database, customerId);
  return {
    ...programme,
    customer: {
      name: member.name,
      points,
      tier: member.tier,
      tierName: findLoyaltyTier(settings, member.tier)?.name ?? null,
      multiplierBps: multiplierOf(settings, member.tier),
      pointsValue: points * redeemValue,
      earnPreview: enabled ? pointsEarned(settings, member.tier, amount) : 0,
    },
  };
}
