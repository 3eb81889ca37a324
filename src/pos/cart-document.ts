import type { DiscountValue } from '../catalog/pricing/cart-totals.ts';
import type { SaleLineInput } from '../catalog/pricing/quote.ts';
import { isJsonObject } from '../core/stored-json.ts';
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

/** Fails when a line doesn't say what and how much it sells. */
export function cartDocumentFromJson(json: string): CartDocument {
  const stored = record(JSON.parse(json));
  return {
    lines: list(stored.lines).map(lineFromJson),
    cartDiscount: discountFromJson(stored.cartDiscount),
    customerId: text(stored.customerId) ?? null,
    couponCode: text(stored.couponCode) ?? null,
    customerName: text(stored.customerName) ?? null,
    note: text(stored.note) ?? null,
  };
}

function lineFromJson(json: unknown): CartDocumentLine {
  const stored = record(json);
  return {
    key: required(text(stored.key)),
    variantId: required(text(stored.variantId)),
    qtyMilli: required(whole(stored.qtyMilli)),
    discount: discountFromJson(stored.discount),
    modifiers: list(stored.modifiers).map((option) => required(text(record(option).optionId))),
    serials: list(stored.serials).map((serial) => required(text(serial))),
    staffUserId: text(stored.staffUserId) ?? null,
    uomId: text(stored.uomId) ?? null,
    uomFactorMilli: whole(stored.uomFactorMilli) ?? null,
    rewardId: text(stored.rewardId) ?? null,
    unitCode: text(stored.unitCode) ?? null,
    name: text(stored.name),
    note: text(stored.note),
    fractional: typeof stored.fractional === 'boolean' ? stored.fractional : undefined,
    price: whole(stored.price),
    itemType: text(stored.itemType),
  };
}

const discountFromJson = (json: unknown): DiscountValue | null =>
  isJsonObject(json)
    ? { type: json.type === 'AMOUNT' ? 'AMOUNT' : 'PERCENT', value: required(whole(json.value)) }
    : null;

const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);
const whole = (value: unknown): number | undefined => (typeof value === 'number' ? Math.trunc(value) : undefined);
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const record = (value: unknown): Record<string, unknown> => required(isJsonObject(value) ? value : undefined);

function required<Value>(value: Value | undefined): Value {
  if (value === undefined) throw new TypeError('damaged cart document');
  return value;
}
