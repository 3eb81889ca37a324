import { beforeEach, expect, test, vi } from 'vitest';
import { addCustomer } from '../../testing/test-customers.ts';
import { addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { createLoyaltyVoucher, voucherDescription } from './loyalty-vouchers.ts';

let store: TestStore;
let budi: string;
beforeEach(() => {
  vi.setSystemTime('2026-05-09T03:00:00Z');
  store = openWorkshop();
  budi = addCustomer(store, 'Budi');
});

const issue = (from: string) =>
  createLoyaltyVoucher(store.database, {
    customerId: budi,
    source: 'REWARD',
    template: { kind: 'AMOUNT', value: 25_000, minSpend: 0, maxDiscount: null, validDays: 30 },
    from: new Date(from),
    note: '',
  });

test("a member's vouchers tell what they are worth and whether they can be used", async () => {
  const { database, call } = store;
  const [used, expired, open, next] = ['2026-03-01', '2026-04-01', '2026-05-01', '2026-06-01'].map(issue);
  database.execute("UPDATE loyalty_vouchers SET status = 'USED' WHERE id = ?", [String(used?.id)]);
  expect(open).toMatchObject({
    code: expect.stringMatching(/^V[A-HJ-NP-Z2-9]{7}$/),
    expiresAt: '2026-05-31T00:00:00.000Z',
  });

  const vouchers = await call.customers.customerVouchers(budi);
  expect(vouchers.map(({ voucher, description, problem }) => [voucher.code, description, problem])).toEqual([
    [next?.code, 'Potongan Rp25.000', `Voucher ${next?.code} belum berlaku`],
    [open?.code, 'Potongan Rp25.000', null],
    [expired?.code, 'Potongan Rp25.000', `Voucher ${expired?.code} sudah kedaluwarsa`],
    [used?.code, 'Potongan Rp25.000', null],
  ]);

  database.execute("INSERT INTO module_flags(key, enabled, updated_at) VALUES('loyalty', 0, '')");
  await expect(call.customers.customerVouchers(budi)).rejects.toThrow('Modul loyalitas tidak aktif');
  workAs(store, addStaff(store, 'Eko', 'PETUGAS'));
  await expect(call.customers.customerVouchers(budi)).rejects.toMatchObject({ code: 'FORBIDDEN' });
});

test.each([
  [
    { kind: 'PERCENT', value: 1000, max_discount: 20_000, min_spend: 50_000 },
    'Diskon 10% maks Rp20.000, min. belanja Rp50.000',
  ],
  [{ kind: 'PERCENT', value: 1250, max_discount: null, min_spend: 0 }, 'Diskon 12,5%'],
  [{ kind: 'AMOUNT', value: 5_000, max_discount: 1, min_spend: 1 }, 'Potongan Rp5.000, min. belanja Rp1'],
])('%j reads "%s"', (voucher, text) => {
  expect(voucherDescription(voucher)).toBe(text);
});

test('a code that a voucher or a promotion has already is never given out again', () => {
  vi.spyOn(crypto, 'getRandomValues').mockImplementation((bytes) => bytes);
  expect(issue('2026-05-01').code).toBe('VAAAAAAA');
  expect(() => issue('2026-05-01')).toThrow('Gagal membuat kode voucher unik');
});
