import { beforeEach, describe, expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { addProduct, goods, unitId, variantIds, withVariants } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { ProductChange, ProductWithVariantsChange, SingleProductChange, VariantChange } from './product-input.ts';
import { saveProduct } from './product-save.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const save = (product: ProductChange, createOnly?: boolean) => saveProduct(store.context, product, createOnly);
const rows = (sql: string) => store.database.selectAll(sql);
const variants = () => rows('SELECT name, sell_price, is_default, archived FROM item_variants ORDER BY rowid');

/** What a save added to the log. */
function auditOf(save: () => void) {
  store.database.execute('DELETE FROM audit_logs');
  save();
  return rows('SELECT action, entity, before_json, after_json FROM audit_logs ORDER BY rowid').map((entry) => ({
    what: `${entry.action} ${entry.entity}`,
    before: JSON.parse(String(entry.before_json)),
    after: JSON.parse(String(entry.after_json)),
  }));
}

function expectRefusal(product: ProductChange, code: string, message: string) {
  expect(() => save(product)).toThrow(expect.objectContaining({ code, message }));
}

describe('goods in one form', () => {
  const otherUnit = { id: null, unitId: 'box', factorMilli: 2000, barcode: null, sellPrice: null };

  test.each<[string, Partial<SingleProductChange>]>([
    ['Nama produk wajib diisi', { name: '  ' }],
    ['Nama produk terlalu panjang', { name: 'x'.repeat(121) }],
    ['Jenis produk tidak valid', { itemType: 'SERVICE' }],
    ['Harga jual tidak boleh negatif', { sellPrice: -1 }],
    ['Harga modal tidak boleh negatif', { costPrice: -1 }],
    ['Jumlah stok tidak boleh negatif', { minStockMilli: -1 }],
    ['Jumlah stok tidak boleh negatif', { initialStockMilli: -1 }],
    ['SKU / barcode maksimal 40 karakter', { barcode: 'x'.repeat(41) }],
    ['Maksimal 10 satuan lain', { units: Array(11).fill(otherUnit) }],
    ['Stok minimum harus bilangan bulat untuk satuan ini', { minStockMilli: 1500 }],
    ['Stok awal harus bilangan bulat untuk satuan ini', { initialStockMilli: 1500 }],
    ['Stok awal hanya untuk barang yang dilacak stoknya', { itemType: 'COMPOSITE', initialStockMilli: 1000 }],
  ])('%s', (message, change) => expectRefusal(goods(change), 'INVALID', message));

  test('what they refer to must exist', () => {
    expectRefusal(goods({ unitId: 'gone' }), 'NOT_FOUND', 'Satuan tidak ditemukan');
    expectRefusal(goods({ categoryId: 'gone' }), 'NOT_FOUND', 'Kategori tidak ditemukan');
    expectRefusal(goods({ id: 'gone' }), 'NOT_FOUND', 'Produk tidak ditemukan');
  });

  test('start with their texts trimmed and their opening stock as the first movement', () => {
    const name = 'x'.repeat(120);
    const oil = goods({ name: ` ${name} `, sku: ' ', barcode: ' 899 ', unitId: unitId(store, 'l'), costPrice: 40_000 });
    const { itemId } = addProduct(store, { ...oil, initialStockMilli: 2500 });
    expect(rows('SELECT i.name, v.name AS variant, sku, barcode FROM items i JOIN item_variants v')).toEqual([
      { name, variant: '', sku: null, barcode: '899' },
    ]);
    expect(rows('SELECT type, qty_milli, unit_cost, ref_type, ref_id, reason FROM stock_movements')).toEqual([
      { type: 'INITIAL', qty_milli: 2500, unit_cost: 40_000, ref_type: 'item', ref_id: itemId, reason: 'Stok awal' },
    ]);
  });

  test('a new price is noted once and moves no stock', () => {
    const id = save(goods({ sellPrice: 15_000, initialStockMilli: 1000 }));
    const entries = auditOf(() => save(goods({ id, sellPrice: 17_000 })));
    expect(entries).toMatchObject([
      { what: 'UPDATE items', before: { name: 'Busi', taxable: true }, after: { name: 'Busi', taxable: true } },
      {
        what: 'PRICE_CHANGE item_variants',
        before: { sellPrice: 15_000, costPrice: 0 },
        after: { sellPrice: 17_000, costPrice: 0 },
      },
    ]);
    expect(rows('SELECT id FROM stock_movements')).toHaveLength(1);
  });

  test('the opening stock is closed once there is one, and the cost once something else has moved', () => {
    const { itemId: id, variantIds } = addProduct(store, goods({ costPrice: 10_000 }));
    save(goods({ id, costPrice: 11_000, initialStockMilli: 1000 }));
    const sold = { variantId: String(variantIds[0]), locationId: currentLocationId(store.database) };
    recordStockMovement(store.database, { ...sold, type: 'SALE', qtyMilli: -1000 });
    expectRefusal(
      goods({ id, costPrice: 12_000 }),
      'INVALID',
      'Harga modal "Busi" mengikuti rata-rata stok dan tidak bisa diubah manual',
    );
    expectRefusal(
      goods({ id, costPrice: 11_000, initialStockMilli: 1000 }),
      'INVALID',
      'Stok awal hanya bisa diisi untuk barang yang belum punya riwayat stok',
    );
  });

  test('the type stays', () => {
    const goodsId = save(goods());
    const serviceId = save(withVariants([{}], { itemType: 'SERVICE' }));
    const [component] = variantIds(store, goodsId);
    const components = [{ componentVariantId: String(component), qtyMilli: 1000 }];
    expectRefusal(
      goods({ id: goodsId, itemType: 'COMPOSITE', components }),
      'INVALID',
      'Jenis produk (barang / paket) tidak bisa diubah dari HP',
    );
    expectRefusal(goods({ id: serviceId }), 'INVALID', 'Produk ini bukan barang berstok');
  });

  test('a variant keeps its name while it has siblings, and loses it when it is alone', () => {
    const { itemId, variantIds: ids } = addProduct(store, withVariants([{ name: 'Merah' }, { name: 'Biru' }]));
    save(goods({ id: itemId, sellPrice: 5000 }));
    expect(variants()).toMatchObject([
      { name: 'Merah', sell_price: 5000, is_default: 1 },
      { name: 'Biru', sell_price: 0, is_default: 0 },
    ]);
    updateWhere(store.database, 'item_variants', { archived: true }, 'id = ?', [String(ids[1])]);
    save(goods({ id: itemId }));
    expect(variants()).toMatchObject([{ name: '' }, { name: 'Biru' }]);
  });
});

describe('a product with a list of variants', () => {
  const two = (first: Partial<VariantChange>, second: Partial<VariantChange>) => withVariants([first, second]);

  test.each<[string, ProductWithVariantsChange]>([
    ['Nama produk wajib diisi', withVariants([{}], { name: '' })],
    ['Nama produk maksimal 120 karakter', withVariants([{}], { name: 'x'.repeat(121) })],
    ['Jenis produk tidak valid', withVariants([{}], { itemType: 'MENU' as 'SERVICE' })],
    ['Stok minimum tidak boleh negatif', withVariants([{}], { minStockMilli: -1 })],
    ['Minimal satu varian', withVariants([])],
    ['Maksimal 100 varian', withVariants(Array(101).fill({}))],
    ['Lama pengerjaan 5–1440 menit', withVariants([{}], { durationMin: 4 })],
    ['Lama pengerjaan 5–1440 menit', withVariants([{}], { durationMin: 1441 })],
    ['Nama varian maksimal 60 karakter', withVariants([{ name: 'x'.repeat(61) }])],
    ['SKU / barcode maksimal 40 karakter', withVariants([{ sku: 'x'.repeat(41) }])],
    ['Harga jual tidak boleh negatif', withVariants([{ sellPrice: -1 }])],
    ['Harga modal tidak boleh negatif', withVariants([{ costPrice: -1 }])],
    ['Stok awal tidak boleh negatif', withVariants([{ initialStockMilli: -1 }])],
  ])('%s', (message, product) => expectRefusal(product, 'VALIDATION', message));

  test.each<[string, ProductWithVariantsChange]>([
    ['Nama varian wajib diisi bila produk punya lebih dari satu varian', two({ name: 'Merah' }, {})],
    ['Nama varian "merah" dipakai lebih dari sekali', two({ name: 'Merah' }, { name: 'merah' })],
    ['SKU "A" dipakai lebih dari sekali', two({ name: '1', sku: 'A' }, { name: '2', sku: 'A ' })],
    ['Barcode "A" dipakai lebih dari sekali', two({ name: '1', barcode: 'A' }, { name: '2', barcode: 'A' })],
    [
      'Stok awal hanya untuk barang yang dilacak stoknya',
      withVariants([{ initialStockMilli: 1000 }], { itemType: 'SERVICE' }),
    ],
    ['Produk paket wajib punya minimal satu komponen', withVariants([{}], { itemType: 'COMPOSITE' })],
  ])('%s', (message, product) => expectRefusal(product, 'INVALID', message));

  test('keeps what is listed, adds what is new and archives the rest', () => {
    const { itemId, variantIds: ids } = addProduct(
      store,
      withVariants([{ name: '1 L', costPrice: 5000, initialStockMilli: 1000 }, { name: '4 L' }, { name: '5 L' }]),
    );
    const small = { id: ids[0], name: '1 L', costPrice: 5000 };
    const next = withVariants([{ id: ids[1], name: '4 Liter' }, { name: '10 L' }, small], { id: itemId });
    const entries = auditOf(() => save(next));
    expect(variants()).toMatchObject([
      { name: '1 L', is_default: 0, archived: 0 },
      { name: '4 Liter', is_default: 1, archived: 0 },
      { name: '5 L', is_default: 0, archived: 1 },
      { name: '10 L', is_default: 0, archived: 0 },
    ]);
    expect(entries).toMatchObject([
      { what: 'UPDATE items' },
      { what: 'CREATE item_variants', after: { name: '10 L', sellPrice: 0, costPrice: 0 } },
      { what: 'ARCHIVE item_variants', before: null, after: null },
    ]);
    const sold = { variantId: String(ids[0]), locationId: currentLocationId(store.database) };
    recordStockMovement(store.database, { ...sold, type: 'SALE', qtyMilli: -1000 });
    expectRefusal(
      withVariants([{ id: ids[0], name: '', costPrice: 1 }], { id: itemId }),
      'INVALID',
      'Harga modal varian "Oli mesin" mengikuti rata-rata stok dan tidak bisa diubah manual',
    );
    expectRefusal(withVariants([{ id: 'other' }], { id: itemId }), 'NOT_FOUND', 'Varian tidak ditemukan');
  });

  test('the time of a service changes only when it is given', () => {
    const service = (durationMin: number | null | undefined, id: string | null = null) =>
      withVariants([{}], { id, itemType: 'SERVICE', durationMin });
    const id = save(service(45));
    const minutes = () => rows('SELECT duration_min FROM items')[0]?.duration_min;
    save(service(undefined, id));
    expect(minutes()).toBe(45);
    save(service(null, id));
    expect(minutes()).toBeNull();
  });

  test('goods stay goods while they are in stock here or in a package', () => {
    const { itemId, variantIds: ids } = addProduct(store, withVariants([{ initialStockMilli: 1000 }]));
    const variantId = String(ids[0]);
    const service = withVariants([{ id: variantId }], { id: itemId, itemType: 'SERVICE' });
    expectRefusal(
      service,
      'INVALID',
      'Stok produk masih ada. Kosongkan stok lewat koreksi sebelum mengubah jenis item',
    );
    const locationId = currentLocationId(store.database);
    recordStockMovement(store.database, { variantId, locationId, type: 'ADJUST', qtyMilli: -1000 });
    const components = [{ componentVariantId: variantId, qtyMilli: 1000 }];
    const packageId = save(goods({ itemType: 'COMPOSITE', components }));
    expectRefusal(
      service,
      'INVALID',
      'Produk ini dipakai sebagai komponen paket. Hapus dari paket dulu sebelum mengubah jenis item',
    );
    save(withVariants([{ id: variantIds(store, packageId)[0] }], { id: packageId, itemType: 'NON_STOCKED' }));
    save(service);
    expect(rows('SELECT item_type FROM items ORDER BY rowid')).toEqual([
      { item_type: 'SERVICE' },
      { item_type: 'NON_STOCKED' },
    ]);
  });
});

test('a SKU or barcode belongs to one product, and to one unit', () => {
  const units = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 10_000, barcode: 'BOX', sellPrice: null }];
  const id = save(goods({ sku: 'A', barcode: 'B', units }));
  const taken: [Partial<Pick<VariantChange, 'sku' | 'barcode'>>, string][] = [
    [{ sku: 'A' }, 'SKU "A" sudah dipakai oleh produk "Busi"'],
    [{ barcode: 'B' }, 'Barcode "B" sudah dipakai oleh produk "Busi"'],
    [{ barcode: 'BOX' }, 'Barcode "BOX" sudah dipakai satuan box produk "Busi"'],
  ];
  for (const [codes, message] of taken) {
    expectRefusal(goods({ name: 'Lain', ...codes }), 'INVALID', message);
    expectRefusal(withVariants([codes]), 'INVALID', message);
  }
  save(goods({ id, sku: 'A', barcode: 'B' }));
  save(goods({ name: 'Lain', sku: 'B', barcode: 'A' }));
  // Another phone has scanned the same goods in before they met.
  const doubled = save(goods({ name: 'Lagi' }));
  updateWhere(store.database, 'item_variants', { sku: 'A', barcode: 'B' }, 'item_id = ?', [doubled]);
  for (const change of [{ id }, { id: doubled, name: 'Lagi' }]) save(goods({ ...change, sku: 'A', barcode: 'B' }));
  updateWhere(store.database, 'items', { deleted_at: '2026-01-01' }, 'id IN (?, ?)', [id, doubled]);
  save(goods({ sku: 'A', barcode: 'BOX' }));
});

test('a caller for people who may only add parts can change nothing that exists', () => {
  const id = save(goods());
  expect(() => save(goods({ id }), true)).toThrow('Hanya untuk membuat part baru');
  expect(() => save(withVariants([{}]), true)).toThrow('Hanya untuk membuat part baru');
  save(goods(), true);
  expect(rows('SELECT id FROM items')).toHaveLength(2);
});
