import type { AppDatabase } from '../../core/database/database.ts';
import { isModuleOn, readSetting } from '../../core/settings.ts';
import { isJsonObject } from '../../core/stored-json.ts';

/** A voucher yet to be issued: the value is in Rupiah or, for a percentage, in basis points. */
export interface VoucherTemplate {
  kind: 'AMOUNT' | 'PERCENT';
  value: number;
  minSpend: number;
  validDays: number;
  maxDiscount: number | null;
}

export interface LoyaltyTier {
  code: string;
  name: string;
  /** What a member must have spent in the last 365 days. */
  minSpendYear: number;
  /** 10000 earns the plain number of points. */
  multiplierBps: number;
  discountBps: number;
  birthdayPoints: number;
  birthdayVoucher: VoucherTemplate | null;
}

export interface LoyaltySettings {
  enabled: boolean;
  /** Rupiah of spend that earn one point. */
  earnPerRupiah: number;
  /** The smallest purchase that earns points. */
  minSpend: number;
  /** Rupiah that one point is worth. */
  redeemValue: number;
  minRedeem: number;
  /** Months until points expire; 0 keeps them for ever. */
  expiryMonths: number;
  tiers: LoyaltyTier[];
}

const plainTier = { discountBps: 0, birthdayPoints: 0, birthdayVoucher: null };

const defaultSettings: LoyaltySettings = {
  enabled: false,
  earnPerRupiah: 10_000,
  minSpend: 0,
  redeemValue: 100,
  minRedeem: 10,
  expiryMonths: 12,
  tiers: [
    { code: 'SILVER', name: 'Silver', minSpendYear: 0, multiplierBps: 10_000, ...plainTier },
    { code: 'GOLD', name: 'Gold', minSpendYear: 5_000_000, multiplierBps: 12_500, ...plainTier },
    { code: 'PLATINUM', name: 'Platinum', minSpendYear: 15_000_000, multiplierBps: 15_000, ...plainTier },
  ],
};

/**
 * The store's rules for points. One value that makes no sense switches the whole programme off: a mix of the store's
 * rules and ours would give away points that nobody has promised.
 */
export function loadLoyaltySettings(database: AppDatabase): LoyaltySettings {
  try {
    return parseSettings(readSetting(database, 'loyalty'));
  } catch {
    return defaultSettings;
  }
}

export const isLoyaltyEnabled = (database: AppDatabase): boolean =>
  isModuleOn(database, 'loyalty') && loadLoyaltySettings(database).enabled;

export const findLoyaltyTier = (settings: LoyaltySettings, code: string | null): LoyaltyTier | null =>
  settings.tiers.find((tier) => tier.code === code) ?? null;

/** The form in which member numbers and voucher codes are compared. */
export const normalizeCode = (text: string): string => text.trim().toUpperCase();

function parseSettings(stored: unknown): LoyaltySettings {
  const rules = record(stored);
  const values: Record<string, unknown> = { ...defaultSettings, ...rules };
  if (typeof values.enabled !== 'boolean') throw new TypeError('enabled');
  return {
    enabled: values.enabled,
    earnPerRupiah: integer(values.earnPerRupiah, 1),
    minSpend: integer(values.minSpend, 0),
    redeemValue: integer(values.redeemValue, 1),
    minRedeem: integer(values.minRedeem, 1),
    expiryMonths: integer(values.expiryMonths, 0),
    tiers: (rules.tiers ?? null) === null ? defaultSettings.tiers : (rules.tiers as unknown[]).map(parseTier),
  };
}

function parseTier(stored: unknown): LoyaltyTier {
  const tier = record(stored);
  return {
    code: text(tier.key).toUpperCase().replace(/\s+/g, '_'),
    name: text(tier.name),
    minSpendYear: integer(tier.minSpendYear),
    multiplierBps: integer(tier.multiplierBps),
    discountBps: integer(tier.discountBps ?? 0),
    birthdayPoints: integer(tier.birthdayPoints ?? 0),
    birthdayVoucher: parseVoucher(tier.birthdayVoucher),
  };
}

/** A damaged voucher costs the member that voucher, not the tier. */
function parseVoucher(stored: unknown): VoucherTemplate | null {
  if (!isJsonObject(stored)) return null;
  const { kind, value, minSpend, validDays, maxDiscount } = stored;
  if ((kind !== 'AMOUNT' && kind !== 'PERCENT') || !isInteger(value) || value <= 0) return null;
  return {
    kind,
    value,
    minSpend: isInteger(minSpend) ? minSpend : 0,
    validDays: isInteger(validDays) ? validDays : 30,
    maxDiscount: isInteger(maxDiscount) ? maxDiscount : null,
  };
}

const isInteger = (value: unknown): value is number => Number.isInteger(value);

function record(value: unknown): Record<string, unknown> {
  if (!isJsonObject(value)) throw new TypeError('not an object');
  return value;
}

function integer(value: unknown, smallest = Number.MIN_SAFE_INTEGER): number {
  if (!isInteger(value) || value < smallest) throw new TypeError('not a number of the right size');
  return value;
}

const text = (value: unknown): string => {
  if (typeof value !== 'string') throw new TypeError('not a text');
  return value.trim();
};
