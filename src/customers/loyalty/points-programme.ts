import * as v from 'valibot';
import { writeAuditLog } from '../../core/audit.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { readSetting, writeSetting } from '../../core/settings.ts';
import { refreshMembersSoon } from './daily-loyalty.ts';
import { type LoyaltySettings, type LoyaltyTier, loadLoyaltySettings } from './loyalty-settings.ts';

/** The lowest tier comes first, in whatever order they are stored. */
export function loadPointsProgramme({ database }: RequestContext): LoyaltySettings {
  const programme = loadLoyaltySettings(database);
  return { ...programme, tiers: programme.tiers.toSorted((one, other) => one.minSpendYear - other.minSpendYear) };
}

/** Changes what is given. What runs must be right as a whole: one bad value would switch it off without a word. */
export function savePointsProgramme(context: RequestContext, change: Partial<LoyaltySettings>): void {
  const { database, session } = context;
  const programme = { ...loadPointsProgramme(context), ...change };
  if (programme.enabled) checkProgramme(programme);
  const { tiers, ...rules } = programme;
  runInTransaction(database, () => {
    const before = readSetting(database, 'loyalty', v.looseObject({}));
    const after = { ...before, ...rules, tiers: tiers.map(({ code, ...tier }) => ({ key: code, ...tier })) };
    writeSetting(database, 'loyalty', after);
    refreshMembersSoon(database);
    writeAuditLog(database, session.userId, 'UPDATE', 'settings', {
      entityId: 'loyalty',
      before,
      after,
      note: `Program poin ${programme.enabled ? 'aktif' : 'mati'}`,
    });
  });
}

const isBetween = (least: number, value: number, most = Number.MAX_SAFE_INTEGER): boolean =>
  Number.isSafeInteger(value) && value >= least && value <= most;

function checkProgramme({ earnPerRupiah, redeemValue, minSpend, minRedeem, expiryMonths, tiers }: LoyaltySettings) {
  if (!isBetween(10, earnPerRupiah)) throw invalidError('Isi paling sedikit Rp10', 'earnPerRupiah');
  const most = Math.floor(earnPerRupiah / 10);
  if (!isBetween(1, redeemValue, most)) {
    throw invalidError(`Isi Rp1 sampai ${formatRupiah(most)}, sepersepuluh belanjanya`, 'redeemValue');
  }
  if (!isBetween(0, minSpend)) throw invalidError('Isi 0 atau lebih', 'minSpend');
  if (!isBetween(1, minRedeem)) throw invalidError('Isi paling sedikit 1 poin', 'minRedeem');
  if (!isBetween(0, expiryMonths, 120)) throw invalidError('Isi 0 sampai 120 bulan', 'expiryMonths');
  for (const [index, tier] of tiers.entries()) checkTier(tier, index === 0);
}

/** The first may be for everybody. */
export function checkTier(tier: LoyaltyTier, isFirst: boolean): void {
  const { name, minSpendYear, multiplierBps, discountBps, birthdayPoints, birthdayVoucher } = tier;
  if (!isBetween(isFirst ? 0 : 1, minSpendYear)) {
    throw invalidError(`Isi lebih dari Rp0: kalau tidak, semua pelanggan jadi ${name}`, 'minSpendYear');
  }
  if (!isBetween(10_000, multiplierBps, 50_000)) throw invalidError('Isi 1 sampai 5', 'multiplier');
  if (!isBetween(0, discountBps, 5_000)) throw invalidError('Isi 0 sampai 50%', 'discount');
  if (!isBetween(0, birthdayPoints)) throw invalidError('Isi 0 atau lebih', 'birthdayPoints');
  if (birthdayVoucher && !isBetween(1, birthdayVoucher.value)) throw invalidError('Isi 0 atau lebih', 'voucher');
}
