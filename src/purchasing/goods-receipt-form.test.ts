import { expect, test } from 'vitest';
import { type GoodsReceiptForm, goodsReceiptInputFromForm, previewGoodsReceipt } from './goods-receipt-form.ts';
import {
  addGoodsLine,
  type GoodsReceiptFormLine,
  isUnusuallyPriced,
  lineDetails,
  lineInputFromForm,
} from './goods-receipt-line.ts';

const line = (change: Partial<GoodsReceiptFormLine> = {}): GoodsReceiptFormLine => ({
  variantId: 'oil',
  label: 'Oli',
  trackLot: false,
  lotNumber: '',
  lotExpiry: null,
  baseUnitCode: 'pcs',
  purchaseUnits: [{ id: 'box', code: 'dus', factorMilli: 12_000 }],
  unitId: null,
  qtyMilli: 1000,
  damagedQtyMilli: 0,
  unitCost: 10_000,
  costSetByHand: false,
  usualCost: 10_000,
  ...change,
});

const form = (change: Partial<GoodsReceiptForm> = {}): GoodsReceiptForm => ({
  id: 'r',
  supplier: { id: 'maju', code: null, name: 'Maju', paymentTermDays: 7 },
  lines: [line()],
  discount: '',
  extraCost: '',
  taxMode: 'NONE',
  taxRate: '11',
  supplierInvoiceNo: '',
  note: '',
  paymentType: 'CASH',
  accountId: 'drawer',
  dueDate: null,
  paysPartNow: false,
  paidNow: '',
  ...change,
});

test.each([
  [
    { discount: '1.000', extraCost: '2.500' },
    { problem: null, subtotal: 10_000, total: 11_500 },
  ],
  [
    { taxMode: 'EXCLUSIVE', taxRate: '11,5' },
    { problem: null, total: 11_150 },
  ],
  [
    { taxMode: 'EXCLUSIVE', taxRate: '' },
    { problem: null, total: 10_000 },
  ],
  [
    { taxMode: 'INCLUSIVE', taxRate: '101' },
    { problem: 'PPN tidak valid', total: 10_000 },
  ],
  [{ discount: '10.001' }, { costing: null, problem: 'Diskon melebihi subtotal' }],
  [
    { supplier: null, discount: '1.000' },
    { costing: null, problem: null, total: 10_000 },
  ],
  [{ lines: [] }, { costing: null, problem: null, total: 0 }],
] as const)('the totals of %o are %o', (change, expected) => {
  expect(previewGoodsReceipt(form(change as Partial<GoodsReceiptForm>))).toMatchObject(expected);
});

const partNow = { dueDate: '2026-02-01', paysPartNow: true, paidNow: '4.000' };

test.each([
  [
    { ...partNow, paymentType: 'CREDIT' },
    { accountId: 'drawer', dueDate: '2026-02-01', paidNow: 4000 },
  ],
  [
    { ...partNow, paymentType: 'CREDIT', paysPartNow: false },
    { accountId: null, paidNow: 0 },
  ],
  // Whoever changes back to cash has paid no part.
  [
    { ...partNow, paymentType: 'CASH' },
    { accountId: 'drawer', dueDate: null, paidNow: 0 },
  ],
] as const)('money is sent as %o means it', (change, expected) => {
  expect(goodsReceiptInputFromForm(form(change))).toMatchObject(expected);
});

test('goods that are on the list in the same unit become one more', () => {
  const first = addGoodsLine([], line());
  const second = addGoodsLine(first.lines, line({ unitId: 'box' }));
  const third = addGoodsLine(second.lines, line({ unitCost: 1 }));
  expect([first.index, second.index, third.index]).toEqual([0, 1, 0]);
  expect(third.lines).toEqual([line({ qtyMilli: 2000 }), line({ unitId: 'box' })]);
});

test.each([
  [{}, undefined, '1 pcs × Rp10.000 · masuk stok 1 pcs'],
  [
    { unitId: 'box', qtyMilli: 2000, damagedQtyMilli: 1000, unitCost: 120_000 },
    10_500,
    '2 dus × Rp120.000 · isi 12 pcs · rusak 1 · masuk stok 12 pcs · modal akhir Rp10.500/pcs',
  ],
  [{ baseUnitCode: null }, 10_500, '1 × Rp10.000 · masuk stok 1 · modal akhir Rp10.500/satuan'],
  [{}, 10_000, '1 pcs × Rp10.000 · masuk stok 1 pcs'],
])('a line %o reads "%s"', (change, landedUnitCost, text) => {
  const costed = { unitCost: 10_000, landedUnitCost } as Parameters<typeof lineDetails>[1];
  expect(lineDetails(line(change), landedUnitCost === undefined ? undefined : costed)).toBe(text);
});

test.each([
  [{ unitCost: 29_999 }, false],
  [{ unitCost: 30_000 }, true],
  [{ unitCost: 3334 }, false],
  [{ unitCost: 3333 }, true],
  // The price of a box, and of one piece where a box is meant.
  [{ unitId: 'box', unitCost: 120_000 }, false],
  [{ unitId: 'box', unitCost: 10_000 }, true],
  // Gifts, and goods that are bought for the first time.
  [{ unitCost: 0 }, false],
  [{ usualCost: 0 }, false],
])('whether the price of %o is asked about: %s', (change, expected) => {
  expect(isUnusuallyPriced(line(change))).toBe(expected);
});

const inBottles = {
  trackLot: true,
  purchaseUnits: [{ id: 'bottle', code: 'btl', factorMilli: 375 }],
  unitId: 'bottle',
  qtyMilli: 3000,
  damagedQtyMilli: 500,
};

test.each([
  // Exactly what goes into the stock: both sides are rounded by themselves.
  [{ ...inBottles, lotNumber: ' A1 ' }, [{ lotNumber: 'A1', expiresAt: null, qtyMilli: 937 }]],
  // The posting then asks for the number. Without this the date would be lost.
  [{ ...inBottles, lotExpiry: '2027-01-01' }, [{ lotNumber: '', expiresAt: '2027-01-01', qtyMilli: 937 }]],
  [inBottles, null],
  [{ ...inBottles, lotNumber: 'A1', damagedQtyMilli: 3000 }, null],
  [{ lotNumber: 'A1' }, null],
])('the lot of %o is sent as %o', (change, lots) => {
  expect(lineInputFromForm(line(change)).lots).toEqual(lots);
});
