import type { RequestContext } from '../core/request-context.ts';

/** What a delivery brought into the stock. */
export interface GoodsArrival {
  receiptId: string;
  receiptNumber: string;
  locationId: string;
  at: string;
  /** In base units, in the order of the receipt. */
  goods: readonly { variantId: string; qtyMilli: number }[];
}

/** A customer's order that has been waiting for parts which are here now. */
export interface PartsArrivedNotice {
  orderNumber: string;
  parts: string[];
  /** Null where nobody can be written to, and for who may not reach customers. */
  customerPhone: string | null;
  /** Ready to be sent. */
  message: string;
  /** Where the customer has gone without the part, and this user may say that they were told. */
  untoldOrderId?: string;
}

type ArrivalHook = (context: RequestContext, arrival: GoodsArrival) => PartsArrivedNotice[];

let registered: ArrivalHook | null = null;

/** For the room that orders parts for customers. It works inside the transaction that stocks the goods. */
export function registerArrivalHook(hook: ArrivalHook | null): void {
  registered = hook;
}

export const tellOfArrival: ArrivalHook = (context, arrival) => registered?.(context, arrival) ?? [];
