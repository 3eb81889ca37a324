import type { RequestContext } from '../core/request-context.ts';
import { underLastingClaim } from '../sync/claims.ts';

/**
 * Hands an order over, or cancels it, when no other device has just done so. The others hear of it within a minute; so
 * long the server keeps them from doing it again.
 */
export const closeOnce = <Result>({ services }: RequestContext, orderId: string, close: () => Result) =>
  underLastingClaim(
    services,
    `order:${orderId}`,
    (device) => `Order ini baru saja diambil atau dibatalkan di perangkat ${device}. Tunggu sebentar, lalu buka lagi.`,
    close,
    120,
  );
