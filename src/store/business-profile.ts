import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { type LocationRecord, openStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row, RowChange } from '../core/schema/contract.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { trimOrNull } from '../core/texts.ts';
import { isInviteFooterShown } from '../printing/invite-footer.ts';

/** Who the store is to its customers, and the rules by which it sells. */
export interface BusinessSettings {
  name: string;
  address: string | null;
  phone: string | null;
  receiptFooter: string | null;
  taxRateBps: number;
  /** Prices already hold the tax. */
  taxInclusive: boolean;
  /** What is paid is rounded to whole multiples of it; 0 rounds nothing. */
  roundingUnit: number;
  /** Goods may be sold that the stock says aren't there. */
  allowNegativeStock: boolean;
  /** The largest discount that a cashier gives without a supervisor. */
  maxCashierDiscountBps: number;
}

export interface BusinessProfile {
  settings: BusinessSettings;
  showsInvite: boolean;
}

export function loadBusinessProfile(context: RequestContext): BusinessProfile {
  const profile = requireBusinessProfile(context);
  return {
    settings: {
      name: profile.name,
      address: profile.address,
      phone: profile.phone,
      receiptFooter: profile.receipt_footer,
      taxRateBps: profile.tax_rate_bps,
      taxInclusive: profile.tax_inclusive === 1,
      roundingUnit: profile.rounding_unit,
      allowNegativeStock: profile.allow_negative_stock === 1,
      maxCashierDiscountBps: profile.max_cashier_discount_bps,
    },
    showsInvite: isInviteFooterShown(context.database),
  };
}

/** Changes the settings that are given; the others stay as they are stored by then. */
export function saveBusinessProfile(context: RequestContext, settings: Partial<BusinessSettings>): void {
  if (settings.name?.trim() === '') throw invalidError('Nama usaha wajib diisi', 'name');
  requireWithin(settings, 'taxRateBps', 10_000, 'Tarif pajak tidak valid');
  requireWithin(settings, 'roundingUnit', 1000, 'Pembulatan tidak valid');
  requireWithin(settings, 'maxCashierDiscountBps', 10_000, 'Batas diskon kasir tidak valid');

  const { database, session } = context;
  const { address, phone } = settings;
  const change: RowChange<'business_profile'> = {
    name: settings.name?.trim(),
    address: address === undefined ? undefined : trimOrNull(address),
    phone: phone === undefined ? undefined : trimOrNull(phone),
    receipt_footer: settings.receiptFooter,
    tax_rate_bps: settings.taxRateBps,
    tax_inclusive: settings.taxInclusive,
    rounding_unit: settings.roundingUnit,
    allow_negative_stock: settings.allowNegativeStock,
    max_cashier_discount_bps: settings.maxCashierDiscountBps,
  };
  runInTransaction(database, () => {
    const before = requireBusinessProfile(context);
    updateWhere(database, 'business_profile', change, 'id = ?', [before.id]);
    if (change.address !== undefined && change.address !== before.address) moveOnlyOutlet(database, change.address);
    writeAuditLog(database, session.userId, 'UPDATE', 'business_profile', {
      entityId: before.id,
      before,
      after: change,
    });
  });
}

/** A single outlet is where the business is, and moves with it. Without an address of its own it has that one anyway. */
function moveOnlyOutlet(database: AppDatabase, address: string | null): void {
  const outlet = onlyOutlet(database);
  if (outlet?.address) updateWhere(database, 'locations', { address }, 'id = ?', [outlet.id]);
}

/** The same for whoever says it of the outlet. Who only takes its address away leaves the papers theirs. */
export function moveBusinessWith(database: AppDatabase, outlet: Row<'locations'>, address: string | null): void {
  if (!address || address === outlet.address || onlyOutlet(database)?.id !== outlet.id) return;
  updateWhere(database, 'business_profile', { address }, 'address IS NOT ?', [address]);
}

function onlyOutlet(database: AppDatabase): LocationRecord | null {
  const [outlet, another] = openStores(database);
  return outlet && !another ? outlet : null;
}

function requireWithin(
  settings: Partial<BusinessSettings>,
  name: 'taxRateBps' | 'roundingUnit' | 'maxCashierDiscountBps',
  most: number,
  refusal: string,
): void {
  const value = settings[name] ?? 0;
  if (!Number.isInteger(value) || value < 0 || value > most) throw invalidError(refusal, name);
}
