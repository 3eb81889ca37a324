import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { invalidError } from '../../core/errors.ts';
import { openObject, orNull } from '../../core/json.ts';
import { isModuleOn, readSetting } from '../../core/settings.ts';

const integer = v.pipe(v.number(), v.safeInteger());
const atLeast = (smallest: number) => v.pipe(integer, v.minValue(smallest));
const trimmed = v.pipe(v.string(), v.trim());

/** A voucher yet to be issued: the value is in Rupiah or, for a percentage, in basis points. */
const voucherShape = openObject({
  kind: v.picklist(['AMOUNT', 'PERCENT']),
  value: atLeast(1),
  minSpend: v.fallback(integer, 0),
  validDays: v.fallback(integer, 30),
  maxDiscount: orNull(integer),
});

const tierShape = v.pipe(
  openObject({
    key: trimmed,
    name: trimmed,
    /** What a member must have spent in the last 365 days. */
    minSpendYear: integer,
    /** 10000 earns the plain number of points. */
    multiplierBps: integer,
    discountBps: v.nullish(integer, 0),
    birthdayPoints: v.nullish(integer, 0),
    /** A damaged voucher costs the member that voucher, not the tier. */
    birthdayVoucher: orNull(voucherShape),
  }),
  v.transform(({ key, ...tier }) => ({ code: key.toUpperCase().replace(/\s+/g, '_'), ...tier })),
);

const ourTiers = [
  { key: 'SILVER', name: 'Silver', minSpendYear: 0, multiplierBps: 10_000, birthdayVoucher: null },
  { key: 'GOLD', name: 'Gold', minSpendYear: 5_000_000, multiplierBps: 12_500, birthdayVoucher: null },
  { key: 'PLATINUM', name: 'Platinum', minSpendYear: 15_000_000, multiplierBps: 15_000, birthdayVoucher: null },
];

/**
 * The store's rules for points. One value that makes no sense switches the whole programme off: a mix of the store's
 * rules and ours would give away points that nobody has promised.
 */
const loyaltyShape = v.object({
  enabled: v.optional(v.boolean(), false),
  /** Rupiah of spend that earn one point. */
  earnPerRupiah: v.optional(atLeast(1), 10_000),
  /** The smallest purchase that earns points. */
  minSpend: v.optional(atLeast(0), 0),
  /** Rupiah that one point is worth. */
  redeemValue: v.optional(atLeast(1), 100),
  minRedeem: v.optional(atLeast(1), 10),
  /** Months until points expire; 0 keeps them for ever. */
  expiryMonths: v.optional(atLeast(0), 12),
  tiers: v.nullish(v.array(tierShape), ourTiers),
});

export type VoucherTemplate = v.InferOutput<typeof voucherShape>;
export type LoyaltyTier = v.InferOutput<typeof tierShape>;
export type LoyaltySettings = v.InferOutput<typeof loyaltyShape>;

export const loadLoyaltySettings = (database: AppDatabase): LoyaltySettings =>
  readSetting(database, 'loyalty', loyaltyShape);

export const isLoyaltyEnabled = (database: AppDatabase): boolean =>
  isModuleOn(database, 'loyalty') && loadLoyaltySettings(database).enabled;

export function requireLoyaltyModule(database: AppDatabase): void {
  if (!isModuleOn(database, 'loyalty')) throw invalidError('Modul loyalitas tidak aktif');
}

/** The rules of the programme, for whoever spends points; refuses while it rests. */
export function requireLoyaltyActive(database: AppDatabase): LoyaltySettings {
  requireLoyaltyModule(database);
  const settings = loadLoyaltySettings(database);
  if (!settings.enabled) throw invalidError('Program poin belum diaktifkan');
  return settings;
}

export const findLoyaltyTier = (settings: LoyaltySettings, code: string | null): LoyaltyTier | null =>
  settings.tiers.find((tier) => tier.code === code) ?? null;

/** The form in which member numbers and voucher codes are compared. */
export const normalizeCode = (text: string): string => text.trim().toUpperCase();
