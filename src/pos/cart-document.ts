import * as v from 'valibot';
import type { DiscountValue } from '../catalog/pricing/cart-totals.ts';
import type { SaleLineInput } from '../catalog/pricing/quote.ts';
import { fail } from '../core/errors.ts';
import { orNull, orUndefined, readJson, wholeNumber } from '../core/json.ts';
import { trimOrNull } from '../core/texts.ts';
import { addCartLine, type Cart, changeLine, emptyCart } from './cart.ts';

/** A cart as it is stored when it is put aside, also by the other apps that share the store. */
export interface CartDocument {
  lines: CartDocumentLine[];
  cartDiscount: DiscountValue | null;
  customerId: string | null;
  couponCode: string | null;
  customerName: string | null;
  note: string | null;
}

/** What the price doesn't depend on is there for lists, which show it without asking the catalogue. */
interface CartDocumentLine {
  key: string;
  variantId: string;
  qtyMilli: number;
  discount: DiscountValue | null;
  /** Ids of the chosen options. */
  modifiers: string[];
  serials: string[];
  staffUserId: string | null;
  uomId: string | null;
  uomFactorMilli: number | null;
  rewardId: string | null;
  unitCode: string | null;
  name?: string;
  note?: string;
  fractional?: boolean;
  price?: number;
  itemType?: string;
}

/** The cart without its fees, which are charged for one sale only. */
export const documentFromCart = ({ lines, discount, customerId, couponText }: Cart): CartDocument => ({
  lines: lines.map((line, index) => ({
    ...line,
    key: `l${index}`,
    modifiers: [],
    serials: [],
    staffUserId: null,
    uomFactorMilli: null,
    rewardId: null,
    unitCode: null,
  })),
  cartDiscount: discount,
  customerId,
  couponCode: couponText,
  customerName: null,
  note: null,
});

/** What a cashier can go on with. Lines that differ only in what a cart doesn't know, such as options, become one. */
export const cartFromDocument = ({ lines, cartDiscount, customerId, couponCode }: CartDocument): Cart =>
  lines.reduce(
    (cart, line) => {
      const merged = addCartLine(cart, line, line.qtyMilli);
      return line.discount ? changeLine(merged, line, { discount: line.discount }) : merged;
    },
    { ...emptyCart, discount: cartDiscount, customerId, couponText: couponCode ?? '' },
  );

export const documentQuoteLines = ({ lines }: CartDocument): SaleLineInput[] =>
  lines.map(({ key, variantId, qtyMilli, modifiers, uomId, note, staffUserId, discount, rewardId }) => ({
    key,
    variantId,
    qtyMilli,
    modifierOptionIds: modifiers,
    uomId,
    note,
    staffUserId,
    discount,
    rewardId,
  }));

export const cartDocumentToJson = (document: CartDocument): string =>
  JSON.stringify({
    ...document,
    couponCode: trimOrNull(document.couponCode),
    lines: document.lines.map((line) => ({
      ...line,
      modifiers: line.modifiers.length > 0 ? line.modifiers.map((optionId) => ({ optionId })) : null,
      serials: line.serials.length > 0 ? line.serials : null,
    })),
  });

const discountShape = orNull(
  v.object({ type: v.fallback(v.picklist(['AMOUNT', 'PERCENT']), 'PERCENT'), value: wholeNumber }),
);

const lineShape = v.object({
  key: v.string(),
  variantId: v.string(),
  qtyMilli: wholeNumber,
  discount: discountShape,
  modifiers: v.nullish(
    v.array(
      v.pipe(
        v.object({ optionId: v.string() }),
        v.transform(({ optionId }) => optionId),
      ),
    ),
    [],
  ),
  serials: v.nullish(v.array(v.string()), []),
  staffUserId: orNull(v.string()),
  uomId: orNull(v.string()),
  uomFactorMilli: orNull(wholeNumber),
  rewardId: orNull(v.string()),
  unitCode: orNull(v.string()),
  name: orUndefined(v.string()),
  note: orUndefined(v.string()),
  fractional: orUndefined(v.boolean()),
  price: orUndefined(wholeNumber),
  itemType: orUndefined(v.string()),
});

const cartShape = v.object({
  lines: v.nullish(v.array(lineShape), []),
  cartDiscount: discountShape,
  customerId: orNull(v.string()),
  couponCode: orNull(v.string()),
  customerName: orNull(v.string()),
  note: orNull(v.string()),
});

/** Fails when a line doesn't say what and how much it sells. */
export const cartDocumentFromJson = (json: string): CartDocument =>
  readJson(json, cartShape) ?? fail(new TypeError('damaged cart document'));
