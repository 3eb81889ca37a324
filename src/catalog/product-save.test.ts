import { beforeEach, describe, expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { addProduct, goods, unitId, variantIds, withVariants } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { SingleProduct, VariantInput } from './product-input.ts';
import { saveProduct } from './product-save.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const save = (product: Parameters<typeof saveProduct>[1], createOnly?: boolean) =>
  saveProduct(store.context, product, createOnly);
const rows = (sql: string) => store.database.selectAll(sql);
const variants = () => rows('SELECT name, sell_price, is_default, archived FROM item_variants ORDER BY rowid');

/** What the log says since it was asked last. */
function newAuditEntries() {
  const entries = rows('SELECT action, entity, before_json, after_json FROM audit_logs ORDER BY rowid');
  store.database.execute('DELETE FROM audit_logs');
  return entries.map(({ action, entity, before_json, after_json }) => ({
    what: `${action} ${entity}`,
    before: JSON.parse(String(before_json)),
    after: JSON.parse(String(after_json)),
  }));
}

/** Every refusal must leave the catalogue as it was. */
function expectRefusal(product: Parameters<typeof saveProduct>[1], code: string, message: string) {
  const changes = () => rows('SELECT count(*) AS n, sum(version) AS v FROM items UNION ALL SELECT count(*), sum(version) FROM item_variants');
  const before = changes();
  expect(() => save(product)).toThrow(expect.objectContaining({ code, message }));
  expect(changes()).toEqual(before);
}

describe('goods with one variant', () => {
  const long = 'x'.repeat(121);
  const unit = { id: null, unitId: 'u', factorMilli: 2000, barcode: null, sellPrice: null };
  test.each<[Partial<SingleProduct>, string]>([
    [{ name: '  ' }, 'Nama produk wajib diisi'],
    [{ name: long }, 'Nama produk terlalu panjang'],
    [{ itemType: 'SERVICE' }, 'Jenis produk tidak valid'],
    [{ sellPrice: -1 }, 'Harga jual tidak boleh negatif'],
    [{ costPrice: -1 }, 'Harga modal tidak boleh negatif'],
    [{ minStockMilli: -1 }, 'Jumlah stok tidak boleh negatif'],
    [{ initialStockMilli: -1 }, 'Jumlah stok tidak boleh negatif'],
    [{ barcode: 'x'.repeat(41) }, 'SKU / barcode maksimal 40 karakter'],
    [{ units: Array(11).fill(unit) }, 'Maksimal 10 satuan lain'],
    [{ minStockMilli: 1500 }, 'Stok minimum harus bilangan bulat untuk satuan ini'],
    [{ initialStockMilli: 1500 }, 'Stok awal harus bilangan bulat untuk satuan ini'],
    [{ itemType: 'COMPOSITE', initialStockMilli: 1000 }, 'Stok awal hanya untuk barang yang dilacak stoknya'],
    [{ itemType: 'COMPOSITE' }, 'Produk paket wajib punya minimal satu komponen'],
  ])('%o is refused', (change, message) => expectRefusal(goods(change), 'INVALID', message));

  test('what it refers to must exist', () => {
    expectRefusal(goods({ unitId: 'gone' }), 'NOT_FOUND', 'Satuan tidak ditemukan');
    expectRefusal(goods({ categoryId: 'gone' }), 'NOT_FOUND', 'Kategori tidak ditemukan');
    expectRefusal(goods({ id: 'gone' }), 'NOT_FOUND', 'Produk tidak ditemukan');
  });

  test('the opening stock is the first movement, at the cost that was typed', () => {
    const litre = unitId(store, 'l');
    const { itemId, variantIds: ids } = addProduct(
      store,
      goods({ name: ' Oli curah ', sku: ' ', unitId: litre, costPrice: 40_000, initialStockMilli: 2500 }),
    );
    expect(rows('SELECT name, sku, cost_price FROM items i JOIN item_variants v ON v.item_id = i.id')).toEqual([]);
    expect(rows('SELECT type, qty_milli, unit_cost, ref_type, ref_id, reason FROM stock_movements')).toEqual([
      { type: 'INITIAL', qty_milli: 2500, unit_cost: 40_000, ref_type: 'item', ref_id: itemId, reason: 'Stok awal' },
    ]);
    expect(ids).toHaveLength(1);
  });
});
