import { groupThousands } from '../../core/formats.ts';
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
