import type { RequestContext } from '../core/request-context.ts';
import { voucherClaimKey } from '../pos/checkout-claims.ts';
import { releaseRecordClaim, underClaim } from '../sync/claims.ts';
import { type RefundRequest, type RefundResult, refundSale } from './refund-sale.ts';
import { type SaleVoidResult, voidSale } from './void-sale.ts';

/** Corrects a sale while no other device can do so: its money and goods come back once. */
const correctClaimed = <Result>({ services }: RequestContext, saleId: string, correct: () => Result): Promise<Result> =>
  underClaim(
    services,
    `sale:${saleId}`,
    (device) => `Transaksi ini sedang diproses di perangkat ${device}. Coba lagi beberapa detik lagi.`,
    correct,
  );

export async function voidClaimedSale(
  context: RequestContext,
  saleId: string,
  ...details: [reason: string, approval?: Parameters<typeof voidSale>[3]]
): Promise<SaleVoidResult> {
  const result = await correctClaimed(context, saleId, () => voidSale(context, saleId, ...details));
  for (const id of result.voucherIds) await releaseRecordClaim(context.services, voucherClaimKey(id));
  return result;
}

export const refundClaimedSale = (context: RequestContext, request: RefundRequest): Promise<RefundResult> =>
  correctClaimed(context, request.saleId, () => refundSale(context, request));
