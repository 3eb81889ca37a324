import { beforeEach, expect, test } from 'vitest';
import { addProduct, goods, unitId, withVariants } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { adjustmentFromForm, type StockAdjustment, type StockAdjustmentForm } from './stock-adjustment-form.ts';

let store: TestStore;
let plug: string;

beforeEach(() => {
  store = openWorkshop();
  plug = add(goods({ unitId: unitId(store, 'pcs'), initialStockMilli: 2000, costPrice: 10_000 }));
});

const add = (product: Parameters<typeof addProduct>[1]) => String(addProduct(store, product).variantIds[0]);
const adjust = (change: Partial<StockAdjustment>) =>
  store.call.catalog.postStockAdjustment({
    variantId: plug,
    qtyMilli: 1000,
    type: 'ADJUST',
    reason: 'Hitung ulang',
    unitCost: null,
    ...change,
  });

test('an adjustment moves the stock and leaves its reason', async () => {
  expect(await adjust({ qtyMilli: 2000, unitCost: 20_000, reason: ' Stok masuk ' })).toEqual({
    avgCost: 15_000,
    onHandMilli: 4000,
  });
  expect(await adjust({ qtyMilli: -1000, type: 'DAMAGE' })).toEqual({ avgCost: 15_000, onHandMilli: 3000 });
  const { database, context } = store;
  expect(
    database.selectAll("SELECT type, ref_type, reason, user_id FROM stock_movements WHERE type <> 'INITIAL'"),
  ).toEqual([
    { type: 'ADJUST', ref_type: 'adjustment', reason: 'Stok masuk', user_id: context.session.userId },
    { type: 'DAMAGE', ref_type: 'adjustment', reason: 'Hitung ulang', user_id: context.session.userId },
  ]);
  const [entry] = database.selectAll<{ before_json: string; after_json: string }>(
    "SELECT entity_id, before_json, after_json, note FROM audit_logs WHERE action = 'DAMAGE' AND entity = 'stock_levels'",
  );
  expect(entry).toMatchObject({ entity_id: plug, note: 'Hitung ulang', before_json: '{"onHandMilli":4000}' });
  expect(JSON.parse(String(entry?.after_json))).toEqual({ onHandMilli: 3000, avgCost: 15_000 });
});

test('what makes no sense is refused and changes nothing', async () => {
  const service = add(withVariants([{}], { name: 'Servis', itemType: 'SERVICE' }));
  const refused: [Partial<StockAdjustment>, string][] = [
    [{ qtyMilli: 0 }, 'Jumlah tidak boleh 0'],
    [{ reason: ' ab ' }, 'Alasan wajib diisi (min. 3 karakter)'],
    [{ reason: 'x'.repeat(301) }, 'Alasan terlalu panjang'],
    [{ type: 'SALE' as 'ADJUST' }, 'Jenis koreksi tidak valid'],
    [{ unitCost: -1 }, 'Harga modal tidak boleh negatif'],
    [{ variantId: 'gone' }, 'Varian tidak ditemukan'],
    [{ variantId: service }, '"Servis" bukan barang yang dilacak stoknya'],
    [{ qtyMilli: 1500 }, 'Jumlah harus bilangan bulat untuk satuan ini'],
    [{ type: 'DAMAGE' }, 'Barang rusak/hilang harus mengurangi stok'],
    [{ qtyMilli: -1000, unitCost: 0 }, 'Harga modal hanya untuk stok masuk'],
  ];
  for (const [change, message] of refused) await expect(adjust(change)).rejects.toThrow(message);
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  await expect(adjust({})).rejects.toMatchObject({ code: 'FORBIDDEN' });
  expect(store.database.selectAll('SELECT id FROM stock_movements')).toHaveLength(1);
});

test('where stock may not go below zero, what comes in is still welcome below zero', async () => {
  expect(await adjust({ qtyMilli: -7000 })).toMatchObject({ onHandMilli: -5000 });
  store.database.execute('UPDATE business_profile SET allow_negative_stock = 0');
  await expect(adjust({ qtyMilli: -1000 })).rejects.toThrow('Stok tidak mencukupi (stok minus tidak diizinkan)');
  expect(await adjust({ qtyMilli: 3000 })).toMatchObject({ onHandMilli: -2000 });
  expect(await adjust({ qtyMilli: 3000 })).toMatchObject({ onHandMilli: 1000 });
  expect(await adjust({ qtyMilli: -1000 })).toMatchObject({ onHandMilli: 0 });
});

const form: StockAdjustmentForm = {
  variantId: 'v',
  kind: 'in',
  reduces: false,
  quantity: '1,5',
  unitCost: '12.500',
  reason: 'Stok masuk',
};

test.each<[Partial<StockAdjustmentForm>, Partial<StockAdjustment>]>([
  [{}, { qtyMilli: 1500, type: 'ADJUST', unitCost: 12_500 }],
  [{ unitCost: '' }, { unitCost: null }],
  [{ reduces: true }, { qtyMilli: 1500 }],
  [{ kind: 'adjust' }, { qtyMilli: 1500, type: 'ADJUST', unitCost: null }],
  [
    { kind: 'adjust', reduces: true },
    { qtyMilli: -1500, type: 'ADJUST' },
  ],
  [{ kind: 'damage' }, { qtyMilli: -1500, type: 'DAMAGE', unitCost: null }],
])('the dialog with %j asks for %j', (change, expected) => {
  expect(adjustmentFromForm({ ...form, ...change })).toMatchObject(expected);
});

test.each(['', '0', 'dua'])('the dialog refuses the quantity "%s"', (quantity) => {
  expect(() => adjustmentFromForm({ ...form, quantity })).toThrow('Isi jumlah lebih dari 0');
});
