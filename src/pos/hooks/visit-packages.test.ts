import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addService } from '../../testing/test-products.ts';
import { sell, takeBack } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';

const stamps = { created_at: '', updated_at: '' };

let store: TestStore;
let wash: string;
let budi: string;
beforeEach(() => {
  vi.setSystemTime('2026-05-09T03:00:00Z');
  store = openWorkshop();
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  wash = addPackage('Cuci 5x', { quota_milli: 5_000, unit: 'sesi' });
  budi = addCustomer(store, 'Budi');
});

function addPackage(name: string, change: { quota_milli: number; unit: string; valid_days?: number }): string {
  const sale_variant_id = addService(store, name, 90_000);
  insertRow(store.database, 'laundry_packages', {
    id: name,
    name: `Paket ${name}`,
    sale_variant_id,
    ...stamps,
    ...change,
  });
  return sale_variant_id;
}

const quota = () =>
  store.database.selectAll(
    "SELECT kind, qty_milli, ref_type, note FROM laundry_quota_txns WHERE kind <> 'USE' ORDER BY rowid",
  );

/** As picking up an order does whose work was paid for beforehand. */
function useVisits(qtyMilli: number, saleId: string): void {
  const { database } = store;
  const grant = database.selectOne<{ id: string }>("SELECT id FROM laundry_quota_txns WHERE kind = 'GRANT'");
  const use = { id: `use-${saleId}`, customer_id: budi, package_id: 'Cuci 5x', kind: 'USE', at: '', ...stamps };
  insertRow(database, 'laundry_quota_txns', {
    ...use,
    qty_milli: -qtyMilli,
    grant_id: grant?.id,
    ref_type: 'sale',
    ref_id: saleId,
  });
}

test('a sold package gives its customer the visits', async () => {
  const endless = addPackage('Cuci 1x', { quota_milli: 1_000, unit: 'sesi', valid_days: 0 });
  const { number } = await sell(
    store,
    [
      [wash, 2_000],
      [endless, 1_000],
    ],
    { customerId: budi },
  );
  const grant = { customer_id: budi, kind: 'GRANT', ref_type: 'sale' };
  expect(
    store.database.selectAll('SELECT customer_id, kind, ref_type, qty_milli, note, expires_at FROM laundry_quota_txns'),
  ).toEqual([
    { ...grant, qty_milli: 10_000, note: `${number} ×2`, expires_at: '2026-06-08T03:00:00.000Z' },
    { ...grant, qty_milli: 1_000, note: number, expires_at: '9999-12-31T23:59:59.999Z' },
  ]);
});

test('visits need a customer and come in whole packages', async () => {
  await sell(store, [[addPackage('Cuci kiloan', { quota_milli: 9_000, unit: 'kg' }), 1_000]]);
  await expect(sell(store, [[wash, 1_000]])).rejects.toMatchObject({
    code: 'CUSTOMER_REQUIRED',
    message: 'Pilih pelanggan untuk menjual Cuci 5x (sesi disimpan per pelanggan)',
  });
  await expect(sell(store, [[wash, 1_500]], { customerId: budi })).rejects.toMatchObject({
    code: 'INVALID',
    message: 'Jumlah paket Paket Cuci 5x harus bilangan bulat',
  });
  expect(quota()).toEqual([]);
});

test('a returned package takes along the visits that are left', async () => {
  const sale = await sell(store, [[wash, 2_000]], { customerId: budi });
  useVisits(3_000, 'later');
  // Packages sold from now on hold fewer visits.
  store.database.execute('UPDATE laundry_packages SET quota_milli = 1000');
  for (let part = 0; part < 2; part++) await takeBack(store, sale, { 0: 1_000 });
  const reversal = { kind: 'REVERSAL', ref_type: 'refund', note: 'Retur penjualan paket' };
  expect(quota().slice(1)).toEqual([
    { ...reversal, qty_milli: -5_000 },
    { ...reversal, qty_milli: -2_000 },
  ]);
});

test('a voided sale gets back what it used itself before its visits go', async () => {
  const { saleId } = await sell(store, [[wash, 2_000]], { customerId: budi });
  useVisits(3_000, saleId);
  useVisits(2_000, 'later');
  await store.call.sales.voidSale(saleId, 'Salah input');
  const reversal = { kind: 'REVERSAL', ref_type: 'sale_void' };
  expect(quota().slice(1)).toEqual([
    { ...reversal, qty_milli: 3_000, note: 'Void pengambilan' },
    { ...reversal, qty_milli: -8_000, note: 'Void penjualan paket' },
  ]);
});
