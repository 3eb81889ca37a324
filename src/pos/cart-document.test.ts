import { expect, test } from 'vitest';
import {
  type CartDocument,
  cartDocumentFromJson,
  cartDocumentToJson,
  cartFromDocument,
  documentQuoteLines,
} from './cart-document.ts';

const line = {
  key: 'l0',
  variantId: 'oil',
  qtyMilli: 1500,
  discount: { type: 'PERCENT', value: 1000 },
  modifiers: ['cold'],
  serials: [],
  staffUserId: null,
  uomId: 'box',
  uomFactorMilli: 12_000,
  rewardId: null,
  unitCode: null,
  name: 'Oli',
} as const;

const document: CartDocument = {
  lines: [{ ...line, modifiers: [...line.modifiers], serials: [] }],
  cartDiscount: null,
  customerId: 'budi',
  couponCode: '  ',
  customerName: null,
  note: null,
};

test('a cart is stored in the form that the other apps of the store read', () => {
  expect(JSON.parse(cartDocumentToJson(document))).toEqual({
    ...document,
    couponCode: null,
    lines: [{ ...line, modifiers: [{ optionId: 'cold' }], serials: null }],
  });
  expect(cartDocumentFromJson(cartDocumentToJson(document))).toEqual({ ...document, couponCode: null });
  expect(documentQuoteLines(document)).toMatchObject([{ key: 'l0', uomId: 'box', modifierOptionIds: ['cold'] }]);
});

test('what others left out or wrote differently is read all the same', () => {
  expect(cartDocumentFromJson('{}')).toEqual({
    lines: [],
    cartDiscount: null,
    customerId: null,
    couponCode: null,
    customerName: null,
    note: null,
  });
  const read = cartDocumentFromJson(
    '{"lines": [{"key": "a", "variantId": "b", "qtyMilli": 1000.0, "price": 99.5, "discount": {"type": "?", "value": 5}}], "cartDiscount": 7}',
  );
  expect(read).toMatchObject({
    cartDiscount: null,
    lines: [{ qtyMilli: 1000, price: 99, discount: { type: 'PERCENT', value: 5 }, modifiers: [], serials: [] }],
  });
  expect(() => cartDocumentFromJson('{"lines": [{"key": "a", "qtyMilli": 1}]}')).toThrow('damaged');
});

test('lines that a cart can not tell apart are taken up as one', () => {
  const [oil] = document.lines as [CartDocument['lines'][number]];
  const { lines } = cartFromDocument({ ...document, lines: [{ ...oil, discount: null, modifiers: [] }, oil] });
  expect(lines).toEqual([{ variantId: 'oil', uomId: 'box', qtyMilli: 3000, discount: line.discount }]);
});
