import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import type { RowChange } from '../../core/schema/contract.ts';
import { addGoods } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { voucherAmount } from './vouchers.ts';

let store: TestStore;
let oil: string;
let bolt: string;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  store = openWorkshop();
  oil = addGoods(store, { name: 'Oli', sellPrice: 10_005 });
  bolt = addGoods(store, { name: 'Baut', sellPrice: 5_000 });
});

const stamps = { created_at: '', updated_at: '' };
function addVoucher(change: RowChange<'loyalty_vouchers'> = {}): void {
  const voucher = { id: 'v', code: 'vhemat', source: 'REWARD', kind: 'PERCENT', value: 1000, valid_from: '2026-01-02' };
  insertRow(store.database, 'loyalty_vouchers', { ...voucher, ...stamps, ...change });
}

const cart = () => ({
  lines: [
    { key: 'l0', variantId: oil, qtyMilli: 1000 },
    { key: 'l1', variantId: bolt, qtyMilli: 1000 },
    { key: 'fee:0', variantId: bolt, qtyMilli: 1000 },
  ],
  couponCode: 'lain; VHEMAT',
});
const voucher = () => store.database.selectOne('SELECT status, used_sale_id FROM loyalty_vouchers');

test('a percentage has a cap, an amount only the purchase itself', () => {
  const worth = (base: number, change: Partial<Parameters<typeof voucherAmount>[1]> = {}) =>
    voucherAmount(base, { kind: 'PERCENT', value: 1000, max_discount: null, min_spend: 0, ...change });
  expect(worth(15_005)).toBe(1_500);
  expect(worth(15_005, { max_discount: 1_000 })).toBe(1_000);
  expect(worth(15_005, { kind: 'AMOUNT', value: 20_000, max_discount: 1 })).toBe(15_005);
  expect(worth(50_000, { min_spend: 50_000 })).toBe(5_000);
  expect(worth(49_999, { min_spend: 50_000 })).toBe(0);
});

test('pays its part of one sale, without the fees, and of another only when that is voided', async () => {
  addVoucher();
  expect(await store.call.catalog.quoteCart(cart())).toMatchObject({
    lines: [{ lineDiscount: 1_000 }, { lineDiscount: 500 }, { lineDiscount: 0 }],
    hookDiscounts: [{ label: 'Voucher vhemat', amount: 1_500 }],
  });
  const { saleId } = await sell(store, [], cart());
  expect(voucher()).toEqual({ status: 'USED', used_sale_id: saleId });
  await expect(sell(store, [], cart())).rejects.toMatchObject({
    code: 'VOUCHER_INVALID',
    message: 'Voucher vhemat sudah dipakai',
  });

  await store.call.sales.voidSale(saleId, 'Salah barang');
  expect(voucher()).toEqual({ status: 'ACTIVE', used_sale_id: null });
  await sell(store, [], cart());
});

test.each<[string, RowChange<'loyalty_vouchers'>, string?]>([
  ['tidak berlaku (dibatalkan)', { status: 'VOID' }],
  ['belum berlaku', { valid_from: '2026-01-05T03:00:00.001Z' }],
  ['sudah kedaluwarsa', { expires_at: '2026-01-05T02:59:59.999Z' }],
  ['belum memenuhi syarat (min. belanja Rp15.006)', { min_spend: 15_006 }],
  // Goods that are no longer sold don't count.
  [
    'belum memenuhi syarat (min. belanja Rp10.006)',
    { min_spend: 10_006 },
    "UPDATE items SET archived = 1 WHERE name = 'Baut'",
  ],
  [
    'belum memenuhi syarat (min. belanja Rp0)',
    {},
    "INSERT INTO module_flags(key, enabled, updated_at) VALUES('loyalty', 0, '')",
  ],
])('refuses a sale when the voucher %s', async (problem, change, happened) => {
  addVoucher(change);
  if (happened) store.database.execute(happened);
  await expect(sell(store, [], cart())).rejects.toMatchObject({
    code: 'VOUCHER_INVALID',
    message: `Voucher vhemat ${problem}`,
  });
});
