import { beforeEach, expect, test } from 'vitest';
import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import type { NewRow, RowChange } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { receiptLinesToText } from '../printing/receipt-lines.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { buildSaleReceipt, type ReceiptMarks } from './sale-receipt.ts';

const at = '2026-01-05T01:02:03.000Z';
const stamps = { created_at: at, updated_at: at };

let store: TestStore;
let oil: string;
beforeEach(() => {
  store = openWorkshop();
  oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l') });
  updateWhere(store.database, 'business_profile', { receipt_footer: null }, '1', []);
});

/** Stores a sale as it might have come from any device. */
function addSale(
  change: RowChange<'sales'>,
  items: Partial<NewRow<'sale_items'>>[],
  payments: [method: string, amount: number][],
): string {
  const { database, context } = store;
  const id = 'sale';
  insertRow(database, 'sales', {
    id,
    number: 'INV-1',
    at,
    user_id: context.session.userId,
    location_id: currentLocationId(database),
    idempotency_key: id,
    ...stamps,
    ...change,
  });
  items.forEach((item, index) => {
    const row = { id: `item-${index}`, sale_id: id, variant_id: oil, item_type: 'STOCKED_GOOD', name_snapshot: 'Oli' };
    insertRow(database, 'sale_items', { ...row, qty_milli: 1000, ...item });
  });
  payments.forEach(([method, amount], index) => {
    insertRow(database, 'payments', { id: `pay-${index}`, sale_id: id, at, method, amount, created_at: at });
  });
  return id;
}

const textOf = (saleId: string, marks?: ReceiptMarks, columns = 32) =>
  receiptLinesToText(buildSaleReceipt(store.context, saleId, columns, marks), columns);

test('a plain cash sale shows nothing that it does not have', () => {
  const sale = addSale(
    { subtotal: 50_000, grand_total: 50_000 },
    [{ unit_price: 50_000, net: 50_000 }],
    [['CASH', 50_000]],
  );
  expect(textOf(sale)).toBe(`          Bengkel Maju
--------------------------------
No                         INV-1
Tanggal         05/01/2026 08:02
Kasir                        Ani
--------------------------------
Oli
  1 l x 50.000            50.000
--------------------------------
Subtotal                  50.000
TOTAL                     50.000
--------------------------------
Tunai                     50.000`);
  const wide = textOf(sale, {}, 48).split('\n');
  expect(wide.filter((line) => line === '-'.repeat(48))).toHaveLength(4);
});

test('a copy of a voided sale tells all that belongs to it', () => {
  const { database } = store;
  const budi = addCustomer(store, 'Budi');
  const formerBudi = addCustomer(store, 'Budi S', { merged_into: budi });
  const book = (id: string, customerId: string, time: string, amount: number) => {
    const entry = { id, customer_id: customerId, at: time, ref_type: 'x', created_at: time };
    insertRow(database, 'customer_credits', { ...entry, amount, kind: 'TOPUP' });
    insertRow(database, 'loyalty_ledger', { ...entry, points: amount / 1000, kind: 'EARN' });
  };
  book('before', formerBudi, '2026-01-04T00:00:00.000Z', 30_000);
  book('with', budi, at, -20_000);
  book('after', budi, '2026-01-06T00:00:00.000Z', 5_000);
  const gold = { key: 'gold', name: 'Emas', minSpendYear: 0, multiplierBps: 10_000 };
  writeSetting(database, 'loyalty', { enabled: true, tiers: [gold] });
  updateSyncSettings(database, { enabled: true, deviceCode: 'H2', locationId: currentLocationId(database) });
  updateWhere(
    database,
    'business_profile',
    {
      receipt_header: 'Buka tiap hari',
      address: 'Jl. Merdeka 1',
      phone: '0812',
      receipt_footer: 'Terima kasih',
      tax_label: ' ',
      tax_rate_bps: 1100,
    },
    '1',
    [],
  );
  const sale = addSale(
    {
      customer_id: budi,
      status: 'VOIDED',
      subtotal: 200_000,
      discount_total: 12_000,
      coupon_code: 'HEMAT',
      tax_total: 20_000,
      tax_inclusive: 1,
      tax_rate_bps: 1250,
      rounding_adjustment: -50,
      grand_total: 187_950,
      change_amount: 2_050,
      due_amount: 100_000,
      refunded_total: 10_000,
      note: 'Motor diambil sore oleh adiknya Budi',
    },
    [
      {
        name_snapshot: 'Oli mesin sintetik 10W-40 untuk motor',
        qty_milli: 6000,
        uom_code: 'dus',
        uom_factor_milli: 12_000,
        unit_price: 200_000,
        net: 90_000,
        cart_discount_share: 2_000,
        line_discount: 8_000,
        promotion_id: 'tier:GOLD',
        modifiers_json: '[{"name":"Dingin"},{"name":""},7,{"name":"Cepat"}]',
        note: 'botol baru',
      },
      { qty_milli: 1000, uom_code: 'pcs', uom_factor_milli: 1000, net: 98_000, line_discount: 2_000 },
    ],
    [
      ['STORE_CREDIT', 20_000],
      ['CRYPTO', 70_000],
    ],
  );
  expect(textOf(sale, { copy: true, deviceLine: true })).toBe(`          Bengkel Maju
         Buka tiap hari
         Jl. Merdeka 1
           Telp. 0812
        *** SALINAN ***
       *** DIBATALKAN ***
--------------------------------
No                         INV-1
Tanggal         05/01/2026 08:02
Kasir                        Ani
Perangkat        H2 · Toko Utama
Pelanggan                   Budi
--------------------------------
Oli mesin sintetik 10W-40 untuk
motor
+ Dingin, Cepat
  0,5 dus x 200.000      100.000
  Diskon member Emas      -8.000
* botol baru
Oli
  1 x 0                  100.000
  Diskon                  -2.000
--------------------------------
Subtotal                 200.000
Total diskon             -12.000
Kupon/voucher              HEMAT
PPN 12,5% (inklusif)      20.000
Pembulatan                   -50
TOTAL                    187.950
--------------------------------
Saldo pelanggan           20.000
CRYPTO                    70.000
Kembali                    2.050
Sisa tagihan             100.000
Diretur/refund           -10.000
--------------------------------
Sisa saldo                10.000
Poin                          10
   Harga sudah termasuk pajak
--------------------------------
Catatan: Motor diambil sore oleh
adiknya Budi

          Terima kasih`);
  const strong = buildSaleReceipt(store.context, sale, 32).filter(({ bold }) => bold);
  expect(strong.map(({ text, big }) => [text.split('  ')[0], big])).toEqual([
    ['Bengkel Maju', true],
    ['*** DIBATALKAN ***', false],
    ['TOTAL', true],
    ['Sisa tagihan', false],
  ]);
});

test('a copy tells what was paid of the debt since, and no tax rate that nobody has kept', async () => {
  await store.call.store.saveBusinessProfile({ taxRateBps: 1200 });
  const owed = { subtotal: 100_000, tax_total: 9_910, grand_total: 100_000, paid_total: 10_000, due_amount: 50_000 };
  const sale = addSale(owed, [{ unit_price: 100_000, net: 100_000 }], [['CASH', 10_000]]);
  addReceivable(store, addCustomer(store, 'Budi'), { sale_id: sale, amount: 90_000, paid_amount: 40_000 });
  expect(textOf(sale, { copy: true })).toContain(`
PPN (inklusif)             9.910
TOTAL                    100.000
--------------------------------
Tunai                     10.000
Dibayar kemudian          40.000
Sisa tagihan              50.000
`);
});

test('a balance of 0 is told only to who has just spent it', () => {
  const budi = addCustomer(store, 'Budi');
  const sale = addSale({ customer_id: budi }, [], [['STORE_CREDIT', 1]]);
  expect(textOf(sale)).toMatch(/Sisa saldo +0$/);
  store.database.execute("UPDATE payments SET method = 'CASH'");
  expect(textOf(sale)).not.toContain('Sisa saldo');
});

test('who gave no name reads nothing of the deposits that others have left', () => {
  const { id } = walkInCustomer;
  addCustomer(store, walkInCustomer.name, { id });
  const deposit = { id: 'deposit', customer_id: id, amount: 30_000, kind: 'TOPUP', ref_type: 'service_order' };
  insertRow(store.database, 'customer_credits', { ...deposit, at, created_at: at });
  writeSetting(store.database, 'loyalty', { enabled: true });
  const sale = addSale({ customer_id: id }, [], [['STORE_CREDIT', 20_000]]);
  expect(textOf(sale)).toMatch(/Saldo pelanggan +20\.000$/);
});
