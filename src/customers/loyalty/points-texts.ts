import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { bpsToPercentText } from '../../core/percent-text.ts';
import type { LoyaltyTier } from './loyalty-settings.ts';
import { voucherDescription } from './loyalty-vouchers.ts';
import type { RewardOffer } from './reward-desk.ts';

const kindLabels: Readonly<Record<string, string>> = {
  EARN: 'Dapat poin',
  REDEEM: 'Tukar poin',
  EXPIRE: 'Kedaluwarsa',
  ADJUST: 'Koreksi',
  REVERSAL: 'Dibatalkan',
};

/** A kind that a newer device wrote is shown as it is. */
export const pointsKindLabel = (kind: string): string => kindLabels[kind] ?? kind;

const rewardTypeLabels: Readonly<Record<string, string>> = {
  FREE_PRODUCT: 'Produk gratis',
  DISCOUNT_VOUCHER: 'Voucher diskon',
  MERCHANDISE: 'Merchandise',
};

/** What stands below the name of a reward, line by line. */
export const rewardDetails = ({ pointsCost, type, goods, unitsLeft, blockedBy }: RewardOffer): string[] =>
  [
    `${groupThousands(pointsCost)} poin · ${rewardTypeLabels[type] ?? type}`,
    goods,
    unitsLeft !== null && `sisa ${groupThousands(unitsLeft)}`,
    blockedBy,
  ].filter((line): line is string => typeof line === 'string');

/** "Belanja setahun mulai Rp5.000.000 · poin ×1,25 · diskon 5% · ulang tahun: 50 poin, Potongan Rp25.000" */
export function tierText({
  minSpendYear,
  multiplierBps,
  discountBps,
  birthdayPoints,
  birthdayVoucher,
}: LoyaltyTier): string {
  const gifts = [
    birthdayPoints > 0 && `${groupThousands(birthdayPoints)} poin`,
    birthdayVoucher &&
      voucherDescription({
        ...birthdayVoucher,
        max_discount: birthdayVoucher.maxDiscount,
        min_spend: birthdayVoucher.minSpend,
      }),
  ].filter(Boolean);
  return [
    minSpendYear > 0 ? `Belanja setahun mulai ${formatRupiah(minSpendYear)}` : 'Semua pelanggan',
    `poin ×${bpsToPercentText(multiplierBps / 100)}`,
    discountBps > 0 && `diskon ${bpsToPercentText(discountBps)}%`,
    gifts.length > 0 && `ulang tahun: ${gifts.join(', ')}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
