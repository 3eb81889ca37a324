import { expect, test } from 'vitest';
import type { PaymentMethod } from '../cash/payment-methods.ts';
import {
  emptyPayment,
  enteredPayment,
  isPaidWithCredit,
  overlooksCredit,
  type PaymentEntry,
  quickCashAmounts,
  withCredit,
} from './tender-entry.ts';

test.each([
  [0, [0, 100_000]],
  [37_500, [37_500, 40_000, 50_000, 100_000]],
  [40_000, [40_000, 50_000, 100_000]],
  [120_000, [120_000, 150_000]],
  [250_000, [250_000]],
])('%i is paid with %j', (due, amounts) => {
  expect(quickCashAmounts(due)).toEqual(amounts);
});

interface EntryCase {
  what: string;
  typed: [PaymentMethod, string][];
  /** As method and amount; "?" marks money that nobody has seen yet. */
  paid: string[];
  change?: number;
  missing?: number;
  isEnough?: boolean;
  entry?: Partial<PaymentEntry>;
  credit?: number;
  mayPayLater?: boolean;
}

test.each<EntryCase>([
  { what: 'an empty field is the exact amount', typed: [['CASH', '']], paid: ['CASH 80000'] },
  { what: 'more cash gives change', typed: [['CASH', '100.000']], paid: ['CASH 100000'], change: 20_000 },
  {
    what: 'the last empty field takes the rest',
    typed: [
      ['CASH', '50.000'],
      ['TRANSFER', ''],
    ],
    entry: { received: false },
    paid: ['CASH 50000', 'TRANSFER 30000 ?'],
  },
  {
    what: 'an empty field before it takes nothing, nor does a last one without a rest',
    typed: [
      ['TRANSFER', ''],
      ['CASH', '100.000'],
      ['QRIS_STATIC', ''],
    ],
    paid: ['CASH 100000'],
    change: 20_000,
  },
  { what: 'a typed 0 pays nothing', typed: [['CASH', '0']], paid: [], missing: 80_000, isEnough: false },
  { what: 'too little', typed: [['CASH', '30.000']], paid: ['CASH 30000'], missing: 50_000, isEnough: false },
  {
    what: 'the rest as a debt',
    typed: [['CASH', '30.000']],
    mayPayLater: true,
    entry: { paysLater: true },
    paid: ['CASH 30000'],
    missing: 50_000,
  },
  {
    what: 'everything as a debt, with nothing typed',
    typed: [['CASH', '']],
    mayPayLater: true,
    entry: { paysLater: true },
    paid: [],
    missing: 80_000,
  },
  {
    what: 'store credit first',
    typed: [['CASH', '']],
    credit: 60_000,
    entry: { usesCredit: true },
    paid: ['STORE_CREDIT 60000', 'CASH 20000'],
  },
  {
    what: 'store credit alone, whatever was typed before it was chosen',
    typed: [['CASH', '50.000']],
    credit: 100_000,
    entry: { usesCredit: true },
    paid: ['STORE_CREDIT 80000'],
  },
])('$what', ({ typed, paid, entry, credit = 0, mayPayLater = false, change = 0, missing = 0, isEnough = true }) => {
  const tenders = typed.map(([method, amount]) => ({ method, amount }));
  const payment = enteredPayment(
    { total: 80_000, credit, mayPayLater },
    { tenders, usesCredit: false, received: true, paysLater: false, ...entry },
  );
  expect(payment).toMatchObject({ change, missing, isEnough });
  const texts = payment.payments.map(
    ({ method, amount, verificationStatus }) => `${method} ${amount}${verificationStatus === 'PENDING' ? ' ?' : ''}`,
  );
  expect(texts).toEqual(paid);
});

test('a balance is overlooked where it would pay most and nobody has said how the customer pays, or beside a debt', () => {
  const [bill, untouched] = [{ total: 80_000, credit: 80_000, mayPayLater: true }, emptyPayment({ checksLater: true })];
  for (const total of [80_000, 160_000]) expect(overlooksCredit({ ...bill, total }, untouched)).toBe(true);
  for (const total of [0, 160_001]) expect(overlooksCredit({ ...bill, total }, untouched)).toBe(false);
  const typed = [{ method: 'CASH', amount: '100.000' }] as const;
  // Who has handed over all of it owes nothing.
  for (const [total, isAsked] of [
    [100_001, true],
    [100_000, false],
  ] as const) {
    expect(overlooksCredit({ ...bill, total, credit: 1 }, { ...untouched, tenders: typed, paysLater: true })).toBe(
      isAsked,
    );
  }
  const said: Partial<PaymentEntry>[] = [
    { usesCredit: false },
    { usesCredit: false, paysLater: true },
    { tenders: typed },
    { tenders: [{ method: 'TRANSFER', amount: '' }] },
  ];
  for (const entry of said) expect(overlooksCredit(bill, { ...untouched, ...entry })).toBe(false);
});

test('what a balance leaves of the bill isn’t called cash before somebody says so', () => {
  const [bill, untouched] = [{ total: 80_000, credit: 50_000, mayPayLater: true }, emptyPayment({ checksLater: true })];
  const enteredWith = (entry: PaymentEntry) => enteredPayment(bill, withCredit(bill, entry));
  expect(enteredWith(untouched)).toMatchObject({ missing: 30_000, isEnough: false });
  expect(enteredWith({ ...untouched, paysLater: true })).toMatchObject({ missing: 30_000, isEnough: true });
  const typed = [{ method: 'CASH', amount: '30.000' }] as const;
  expect(enteredWith({ ...untouched, tenders: typed, paysLater: true })).toMatchObject({ missing: 0, change: 0 });
  const isPaid = (credit: number) => {
    const withBalance = { ...bill, credit };
    return isPaidWithCredit(withBalance, withCredit(withBalance, { ...untouched, tenders: typed, paysLater: true }));
  };
  // The customer has handed over cash that the balance would pay once more.
  expect([isPaid(50_000), isPaid(80_000)]).toEqual([true, false]);
});
