import { expect, test } from 'vitest';
import { importFile, previewImport } from '../../../testing/test-imports.ts';
import { openWorkshop, type TestStore } from '../../../testing/test-store.ts';
import { addTables } from '../../../testing/test-tables.ts';

function openLaundry(): TestStore {
  const store = openWorkshop();
  addTables(store, 'service_order_items');
  return store;
}

function openRestaurant(): TestStore {
  const store = openWorkshop();
  addTables(store, 'modifier_groups');
  return store;
}

const errorsOf = async (store: TestStore, csv: string) =>
  (await previewImport(store, 'products', csv)).rows.map(({ errors }) => errors.join('; '));

test('a laundry brings its services with what each of them costs, takes and lasts, and only once', async () => {
  const store = openLaundry();
  const file = `nama;satuan;harga;harga express;ikon;minimum;estimasi jam
Cuci setrika;kilo;7.000;12.000;Kiloan;3;48
Jas;pcs;25.000;;jas;0;
`;
  expect(await importFile(store, 'products', file)).toMatchObject({ created: 2 });
  const services = () =>
    store.database
      .selectAll(
        `SELECT i.name, i.item_type, u.code, v.sell_price, i.express_price, i.icon, i.min_qty_milli, i.estimate_hours
         FROM items i JOIN item_variants v ON v.item_id = i.id JOIN units u ON u.id = i.unit_id ORDER BY i.rowid`,
      )
      .map((row) => Object.values(row));
  expect(services()).toEqual([
    ['Cuci setrika', 'SERVICE', 'kg', 7000, 12_000, 'kiloan', 3000, 48],
    ['Jas', 'SERVICE', 'pcs', 25_000, null, 'jas', null, null],
  ]);
  expect(await importFile(store, 'products', file)).toMatchObject({ unchanged: 2 });
  await importFile(store, 'products', 'nama;harga\nCuci setrika;8.000\n');
  expect(services()[0]).toEqual(['Cuci setrika', 'SERVICE', 'kg', 8000, 12_000, 'kiloan', 3000, 48]);
});

test('what is wrong with a service of a laundry stands beside its row', async () => {
  const file = `nama;satuan;harga;ikon;minimum;estimasi jam
Cuci;box;7.000;;;
Setrika;;7.000;;;
Karpet;kg;;;;
Boneka;pcs;7.000;beruang;;
Gorden;kg;7.000;;1001;
Tas;pcs;7.000;;;1441
`;
  expect(await errorsOf(openLaundry(), file)).toEqual([
    'satuan jasa harus kg atau pcs: "box"',
    'satuan jasa harus kg atau pcs',
    'harga jual wajib diisi untuk jasa baru',
    'Ikon layanan tidak dikenal',
    'Minimum tidak valid',
    'Estimasi selesai 1–1440 jam',
  ]);
});

const menuOf = ({ database }: TestStore) =>
  database
    .selectAll(
      `SELECT i.name, i.item_type, i.unit_id, v.name AS variant, v.sell_price FROM items i
       JOIN item_variants v ON v.item_id = i.id AND v.archived = 0 ORDER BY i.rowid, v.rowid`,
    )
    .map((row) => Object.values(row));

test('a restaurant brings its menu with the variants, and a list with one of them leaves the others alone', async () => {
  const store = openRestaurant();
  await importFile(store, 'products', 'nama;harga\nKopi;10.000\nTeh;8.000\n');
  const file = 'nama;varian;harga\nKopi;Panas;10.000\nKopi;Es;12.000\nRoti;Cokelat;9.000\nRoti;Keju;9.500\n';
  const { rows } = await previewImport(store, 'products', file);
  expect(rows.map(({ action, warnings }) => [action, ...warnings])).toEqual([
    ['update', 'diubah: nama varian'],
    ['create', 'varian baru'],
    ['create'],
    ['create', 'varian baru'],
  ]);
  await importFile(store, 'products', file);
  expect(await importFile(store, 'products', file)).toMatchObject({ unchanged: 4 });
  await importFile(store, 'products', 'nama;varian;harga\nKopi;es;13.000\n');
  expect(menuOf(store)).toEqual([
    ['Kopi', 'NON_STOCKED', null, 'Panas', 10_000],
    ['Kopi', 'NON_STOCKED', null, 'Es', 13_000],
    ['Teh', 'NON_STOCKED', null, '', 8000],
    ['Roti', 'NON_STOCKED', null, 'Cokelat', 9000],
    ['Roti', 'NON_STOCKED', null, 'Keju', 9500],
  ]);
});

test('a variant that was renamed or taken out of sale here is not brought in again', async () => {
  const store = openRestaurant();
  const file = 'nama;varian;harga\nKopi;Panas;10.000\nKopi;Es;12.000\n';
  await importFile(store, 'products', file);
  store.database.execute("UPDATE item_variants SET name = 'Dingin' WHERE name = 'Es'");
  expect(await importFile(store, 'products', file)).toMatchObject({ unchanged: 2 });
  store.database.execute("UPDATE item_variants SET archived = 1 WHERE name = 'Dingin'");
  expect(await errorsOf(store, file)).toEqual(['', 'varian "Es" produk "Kopi" diarsipkan']);
});

test('each variant of a dish needs a name of its own', async () => {
  const store = openRestaurant();
  const nameless = 'produk "Kopi" punya lebih dari satu varian, jadi setiap varian butuh nama (kolom varian)';
  const errorsAfter = (rows: string) => errorsOf(store, `nama;varian;harga\n${rows}`);
  expect(await errorsAfter('Kopi;;1000\nKopi;Es;1000\n')).toEqual(['', nameless]);
  expect(await errorsAfter('Kopi;Es;1000\nKopi;;1000\n')).toEqual(['', nameless]);
  expect(await errorsAfter('Kopi;Es;1000\nKopi;es;1000\n')).toEqual([
    '',
    'nama varian "Es" dipakai lebih dari sekali di produk "Kopi"',
  ]);
});

test.each([openLaundry, openRestaurant])('the template of %o can be brought in as it is', async (open) => {
  const store = open();
  const { content } = await store.call.dataIo.exportImportTemplate('products', 'csv');
  expect(await importFile(store, 'products', Buffer.concat(content).toString())).toMatchObject({ created: 2 });
});
