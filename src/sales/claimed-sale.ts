import type { RequestContext } from '../core/request-context.ts';
import { underClaims } from '../sync/claims.ts';
import type { MoneyOut } from './money-of-void.ts';
import { type RefundRequest, type RefundResult, refundSale } from './refund-sale.ts';
import { voidSale } from './void-sale.ts';

/** Corrects a sale while no other device can do so: its money and goods come back once. */
function correctClaimed<Result>({ services }: RequestContext, saleId: string, correct: () => Result): Promise<Result> {
  const refusal = (device: string) =>
    `Transaksi ini sedang diproses di perangkat ${device}. Coba lagi beberapa detik lagi.`;
  return underClaims(services, [{ key: `sale:${saleId}`, refusal }], correct);
}

export const voidClaimedSale = (
  context: RequestContext,
  saleId: string,
  ...details: [reason: string, approval?: Parameters<typeof voidSale>[3]]
): Promise<MoneyOut[]> => correctClaimed(context, saleId, () => voidSale(context, saleId, ...details));

export const refundClaimedSale = (context: RequestContext, request: RefundRequest): Promise<RefundResult> =>
  correctClaimed(context, request.saleId, () => refundSale(context, request));
