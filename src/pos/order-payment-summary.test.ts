import { expect, test } from 'vitest';
import {
  type OrderPaymentSummary,
  orderDifferenceNote,
  orderPaymentRows,
  paymentBadge,
} from './order-payment-summary.ts';

const payment = (change: Partial<OrderPaymentSummary> = {}): OrderPaymentSummary => ({
  mode: 'DEPOSIT',
  status: 'PARTIAL',
  billedTotal: 120_000,
  hasTax: true,
  paidAmount: 50_000,
  dueAmount: 70_000,
  overpaidAmount: 0,
  paidInFull: false,
  prepaidSale: null,
  reductions: [],
  extraLines: [],
  ...change,
});

const prepaid = { mode: 'PREPAID', paidInFull: true, prepaidSale: {} };

test.each<[Partial<OrderPaymentSummary>, string | undefined, string | undefined]>([
  [{ status: 'NONE' }, undefined, undefined],
  [{ status: 'PAID', dueAmount: 5 }, 'LUNAS', 'success'],
  [{ status: 'UNPAID' }, 'Belum lunas Rp70.000', 'owed'],
  [{}, 'Belum lunas Rp70.000', 'owed'],
  [{ paidInFull: true }, 'Kurang bayar Rp70.000', 'owed'],
  [{ status: 'OVERPAID', dueAmount: 0, overpaidAmount: 4000 }, 'Lebih bayar Rp4.000', 'info'],
  [{ billedTotal: 0, dueAmount: 0 }, 'Belum lunas', 'owed'],
])('the badge of %o is "%s"', (change, text, tone) => {
  const badge = paymentBadge(payment(change));
  expect([badge?.text, badge?.tone]).toEqual([text, tone]);
});

const rows = (change?: Partial<OrderPaymentSummary>) =>
  orderPaymentRows(payment(change)).map(({ label, value }) => `${label}: ${value}`);

test('the bill goes from what it costs down to what is left of it', () => {
  expect(rows()).toEqual(['Tagihan (termasuk pajak): Rp120.000', 'Uang muka (DP): Rp50.000', 'Sisa bayar: Rp70.000']);
  expect(rows({ hasTax: false })).toContain('Tagihan: Rp120.000');
  expect(rows({ paidAmount: 0, dueAmount: 120_000 })).toContain('Belum dibayar: Rp120.000');
  expect(rows({ status: 'PAID', dueAmount: 0 })).toContain('Dibayar: Rp50.000');
  expect(rows({ mode: 'DONE', status: 'PARTIAL' })).toContain('Dibayar: Rp50.000');
});

test('an order paid beforehand shows what has changed since', () => {
  const extraLines = [
    { description: 'Oli', qty_milli: 1500, unit_price: 7000 },
    { description: 'Baut', qty_milli: 333, unit_price: 1500 },
  ];
  const reductions = [{ name: 'Busi', qtyMilli: 1000, amount: 15_000 }];
  expect(rows({ ...prepaid, extraLines, reductions, overpaidAmount: 4000 })).toEqual([
    'Tagihan (termasuk pajak): Rp120.000',
    'Dibayar lunas: Rp50.000',
    'Busi berkurang 1: -Rp15.000',
    'Oli bertambah 1,5: +Rp10.500',
    'Baut bertambah 0,333: +Rp500',
    'Kurang bayar: Rp70.000',
    'Lebih bayar: Rp4.000',
  ]);
});

test('a difference is announced until the order is gone', () => {
  const note = (kind: string, status: string, change: Partial<OrderPaymentSummary> = prepaid) =>
    orderDifferenceNote({ kind, status }, payment(change));
  expect(note('LAUNDRY', 'READY')).toBe(
    'Berat atau layanan berubah setelah dibayar — selisihnya diselesaikan saat cucian diambil.',
  );
  expect(note('WORKSHOP', 'READY')).toBe(
    'Layanan berubah setelah dibayar — selisihnya diselesaikan saat kendaraan diambil.',
  );
  expect(note('WORKSHOP', 'PICKED_UP')).toBeNull();
  expect(note('WORKSHOP', 'READY', {})).toBeNull();
  expect(note('WORKSHOP', 'READY', { ...prepaid, dueAmount: 0 })).toBeNull();
});
