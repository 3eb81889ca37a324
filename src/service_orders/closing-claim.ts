import type { Claim } from '../sync/claims.ts';

/**
 * For who hands an order over, or cancels it: that happens once. The others hear of it within a minute; so long the
 * server keeps them from doing it again.
 */
export const closingClaim = (orderId: string): Claim => ({
  key: `order:${orderId}`,
  refusal: (device) =>
    `Order ini baru saja diambil atau dibatalkan di perangkat ${device}. Tunggu sebentar, lalu buka lagi.`,
  staysClaimed: { seconds: 120 },
});
