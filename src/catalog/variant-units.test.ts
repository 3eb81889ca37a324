import { beforeEach, expect, test } from 'vitest';
import { addProduct, goods, unitId } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { saveProduct } from './product-save.ts';
import { loadVariantUnits, type VariantUnitInput } from './variant-units.ts';

let store: TestStore;
let itemId: string;
let variantId: string;

beforeEach(() => {
  store = openWorkshop();
  const product = addProduct(store, goods({ barcode: 'PCS', unitId: unitId(store, 'pcs') }));
  itemId = product.itemId;
  variantId = String(product.variantIds[0]);
});

const unit = (code: string, change: Partial<VariantUnitInput> = {}): VariantUnitInput => ({
  id: null,
  unitId: unitId(store, code),
  factorMilli: 12_000,
  barcode: null,
  sellPrice: null,
  ...change,
});
const save = (units: VariantUnitInput[]) =>
  saveProduct(store.context, goods({ id: itemId, barcode: 'PCS', unitId: unitId(store, 'pcs'), units }));
const stored = () => loadVariantUnits(store.context, variantId);
const auditCount = () =>
  store.database.selectAll("SELECT id FROM audit_logs WHERE entity = 'variant_units' AND action = 'UPDATE'").length;

test('the list replaces the stored units, which come the smallest first', () => {
  save([unit('box', { barcode: ' BOX ', sellPrice: 0 }), unit('lsn'), unit('pak', { factorMilli: 6000 })]);
  const [pack, box, dozen] = stored();
  expect([pack, box, dozen]).toMatchObject([
    { code: 'pak', factorMilli: 6000, sellPrice: null, forSale: true, forPurchase: true },
    { code: 'box', factorMilli: 12_000, sellPrice: 0, barcode: 'BOX' },
    { code: 'lsn', factorMilli: 12_000 },
  ]);

  const kept = [unit('box', { id: box?.id, barcode: 'BOX', sellPrice: 0 }), unit('lsn', { id: dozen?.id })];
  save(kept);
  expect(stored()).toEqual([box, dozen]);
  expect(auditCount()).toBe(2);
  save(kept);
  expect(auditCount()).toBe(2);
});

test('units that contradict each other or something else are refused', () => {
  saveProduct(store.context, goods({ name: 'Lain', barcode: 'LAIN', units: [unit('box', { barcode: 'DUS' })] }));
  const refused: [VariantUnitInput[], string][] = [
    [[unit('box', { factorMilli: 0 })], 'Isi konversi satuan'],
    [[unit('box', { sellPrice: -1 })], 'Harga jual tidak boleh negatif'],
    [[unit('box', { barcode: 'x'.repeat(41) })], 'SKU / barcode maksimal 40 karakter'],
    [[unit('box', { unitId: 'gone' })], 'Satuan tidak ditemukan'],
    [[unit('pcs')], 'Satuan pcs sudah menjadi satuan dasar produk'],
    [[unit('box'), unit('box')], 'Satuan box dipakai lebih dari sekali'],
    [[unit('box', { factorMilli: 1000 })], 'Konversi box tidak boleh 1 (sama dengan satuan dasar)'],
    [[unit('box', { id: 'gone' })], 'Satuan produk tidak ditemukan'],
    [[unit('box', { barcode: 'PCS' })], 'Barcode "PCS" dipakai lebih dari sekali'],
    [[unit('box', { barcode: 'B' }), unit('lsn', { barcode: 'B' })], 'Barcode "B" dipakai lebih dari sekali'],
    [[unit('box', { barcode: 'LAIN' })], 'Barcode "LAIN" sudah dipakai oleh produk "Lain"'],
    [[unit('box', { barcode: 'DUS' })], 'Barcode "DUS" sudah dipakai satuan box produk "Lain"'],
  ];
  for (const [units, message] of refused) expect(() => save(units)).toThrow(message);
  expect(stored()).toEqual([]);
});
