import { randomBytes } from '@noble/hashes/utils.js';
import { splitTokens } from '../../catalog/pricing/coupon-codes.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow } from '../../core/database/rows.ts';
import { invalidError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { daysAfter, isoUtc } from '../../core/time.ts';
import { requireLoyaltyModule, type VoucherTemplate } from './loyalty-settings.ts';

export type LoyaltyVoucher = Row<'loyalty_vouchers'>;

interface VoucherIssue {
  customerId: string;
  source: 'BIRTHDAY' | 'REWARD';
  template: VoucherTemplate;
  from: Date;
  note: string;
  /** What a member traded points for. */
  redemptionId?: string;
  /** An id and a code of the caller's own make a second voucher impossible. */
  id?: string;
  code?: string;
}

/** Gives a member a discount that pays a part of one sale. */
export function createLoyaltyVoucher(
  database: AppDatabase,
  {
    customerId,
    source,
    template,
    from,
    note,
    redemptionId,
    id = uuidV7(),
    code = newVoucherCode(database),
  }: VoucherIssue,
): { id: string; code: string; expiresAt: string } {
  const validFrom = isoUtc(from);
  const expiresAt = daysAfter(from, template.validDays);
  insertRow(database, 'loyalty_vouchers', {
    id,
    code,
    customer_id: customerId,
    source,
    redemption_id: redemptionId,
    kind: template.kind,
    value: template.value,
    max_discount: template.maxDiscount,
    min_spend: template.minSpend,
    valid_from: validFrom,
    expires_at: expiresAt,
    note,
    created_at: validFrom,
    updated_at: validFrom,
  });
  return { id, code, expiresAt };
}

/** Without the letters and digits that people take for one another. */
const codeAlphabet = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

/** The letter tells where the voucher came from; bytes that can be derived again give the same code again. */
export const voucherCode = (letter: string, bytes: Uint8Array): string =>
  letter + [...bytes].map((byte) => codeAlphabet[byte % 32]).join('');

function newVoucherCode(database: AppDatabase): string {
  for (let attempt = 0; attempt < 50; attempt++) {
    const code = voucherCode('V', randomBytes(7));
    // One field at the counter takes vouchers and the codes of promotions.
    const taken = database.selectOne(
      'SELECT 1 FROM loyalty_vouchers WHERE upper(code) = ?1 UNION ALL SELECT 1 FROM promotions WHERE upper(code) = ?1',
      [code],
    );
    if (!taken) return code;
  }
  throw invalidError('Gagal membuat kode voucher unik');
}

/** The first of the typed codes that is a voucher; the others are left to the promotions. */
export function findLoyaltyVoucher(
  database: AppDatabase,
  couponText: string | null | undefined,
): LoyaltyVoucher | null {
  for (const code of splitTokens(couponText)) {
    const voucher = database.selectOne<LoyaltyVoucher>('SELECT * FROM loyalty_vouchers WHERE upper(code) = ?', [code]);
    if (voucher) return voucher;
  }
  return null;
}

/** Why a voucher can't be used, or null when it can. */
export function voucherProblem({ code, status, valid_from, expires_at }: LoyaltyVoucher, at: Date): string | null {
  if (status === 'USED') return `Voucher ${code} sudah dipakai`;
  if (status !== 'ACTIVE') return `Voucher ${code} tidak berlaku (dibatalkan)`;
  // A time that can't be read compares as false and sets no limit.
  if (Date.parse(valid_from) > at.getTime()) return `Voucher ${code} belum berlaku`;
  if (expires_at !== null && Date.parse(expires_at) < at.getTime()) return `Voucher ${code} sudah kedaluwarsa`;
  return null;
}

interface VoucherView {
  voucher: LoyaltyVoucher;
  /** What it is worth. */
  description: string;
  /** Why it can't be used, although nobody has used or cancelled it. */
  problem: string | null;
}

/** A member's vouchers, the newest first. */
export function customerVouchers(context: RequestContext, customerId: string): VoucherView[] {
  const { database } = context;
  requireLoyaltyModule(database);
  const now = new Date();
  return database
    .selectAll<LoyaltyVoucher>(
      'SELECT * FROM loyalty_vouchers WHERE customer_id = ? ORDER BY created_at DESC LIMIT 100',
      [customerId],
    )
    .map((voucher) => ({
      voucher,
      description: voucherDescription(voucher),
      problem: voucher.status === 'ACTIVE' ? voucherProblem(voucher, now) : null,
    }));
}

export interface UsableVoucher {
  code: string;
  /** What it is worth. */
  description: string;
  expiresAt: string | null;
}

/** Those that a member can pay with now. */
export const usableVouchers = (context: RequestContext, customerId: string): UsableVoucher[] =>
  customerVouchers(context, customerId)
    .filter(({ voucher, problem }) => voucher.status === 'ACTIVE' && problem === null)
    .map(({ voucher, description }) => ({ code: voucher.code, description, expiresAt: voucher.expires_at }));

/** "Diskon 12,5% maks Rp20.000, min. belanja Rp50.000" */
export function voucherDescription({
  kind,
  value,
  max_discount,
  min_spend,
}: Pick<LoyaltyVoucher, 'kind' | 'value' | 'max_discount' | 'min_spend'>): string {
  const limit = (max_discount ?? 0) > 0 ? ` maks ${formatRupiah(max_discount as number)}` : '';
  const worth =
    kind === 'PERCENT' ? `Diskon ${(value / 100).toLocaleString('id-ID')}%${limit}` : `Potongan ${formatRupiah(value)}`;
  return min_spend > 0 ? `${worth}, min. belanja ${formatRupiah(min_spend)}` : worth;
}
