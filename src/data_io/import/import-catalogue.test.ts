import { beforeEach, expect, test } from 'vitest';
import { writeSetting } from '../../core/settings.ts';
import { saveServicePackage } from '../../price_list/save-service.ts';
import { importFile, previewImport } from '../../testing/test-imports.ts';
import { addGoods, addProduct, addService, goods, unitId, withVariants } from '../../testing/test-products.ts';
import { sell } from '../../testing/test-sales.ts';
import { addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { importedId } from './rows/imported-ids.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  writeSetting(store.database, 'workshop', { mode: 'BOTH' });
});

const catalogue = () =>
  store.database
    .selectAll(
      `SELECT i.name, v.name AS variant, v.sell_price AS price, v.cost_price AS cost, v.sku, c.name AS category, u.code AS unit,
         (SELECT sum(on_hand_milli) FROM stock_levels WHERE variant_id = v.id) AS stock
       FROM items i JOIN item_variants v ON v.item_id = i.id AND v.archived = 0
         LEFT JOIN categories c ON c.id = i.category_id LEFT JOIN units u ON u.id = i.unit_id
       ORDER BY i.rowid, v.rowid`,
    )
    .map((row) => Object.values(row));

const categoryId = (name: string) =>
  store.database.selectOne<{ id: string }>('SELECT id FROM categories WHERE name = ?', [name])?.id;

const problems = async (csv: string) => {
  const { rows } = await previewImport(store, 'products', csv);
  return rows.map(({ errors }) => errors.join('; '));
};

const file = `nama;jenis;kategori;harga jual;harga motor;harga mobil besar;satuan;hpp;sku;stok
Tune up;jasa;;;75.000;250.000;;;;0
Cuci;Servis;Salon;20.000;;;pcs;;;
Oli 1 l;part;oli;55.000;;;kaleng;40.000;OLI-1;12
Oli curah;part;Oli;50.000;;;liter;;OLI-2;2,5
Aki;barang;;300000;;;;;;
`;

test('services and parts come with their prices, codes and stock, and only once', async () => {
  expect(await importFile(store, 'products', file)).toMatchObject({ total: 5, created: 5 });
  expect(catalogue()).toEqual([
    ['Tune up', 'Motor', 75_000, 0, null, 'Jasa servis', null, null],
    ['Tune up', 'Mobil besar', 250_000, 0, null, 'Jasa servis', null, null],
    ['Cuci', '', 20_000, 0, null, 'Salon', null, null],
    ['Oli 1 l', '', 55_000, 40_000, 'OLI-1', 'oli', 'kaleng', 12_000],
    ['Oli curah', '', 50_000, 0, 'OLI-2', 'oli', 'l', 2500],
    ['Aki', '', 300_000, 0, null, null, 'pcs', null],
  ]);
  const { rows } = await previewImport(store, 'products', file);
  expect(rows.map(({ action }) => action)).toEqual(Array(5).fill('unchanged'));
});

test('until something was sold, a corrected list puts costs right, and forgets none', async () => {
  const list = (cost: string) => `nama;harga;hpp;stok\nBusi;18.000;${cost};30\n`;
  await importFile(store, 'products', list('12'));
  await importFile(store, 'products', list('12.000'));
  expect(await importFile(store, 'products', list('0'))).toMatchObject({ unchanged: 1 });
  expect(catalogue()).toEqual([['Busi', '', 18_000, 12_000, null, null, 'pcs', 30_000]]);
});

test('goods that have moved keep their cost and stock', async () => {
  await importFile(store, 'products', file);
  const oil = store.database.selectOne<{ id: string }>("SELECT id FROM item_variants WHERE sku = 'OLI-1'");
  await sell(store, [[String(oil?.id), 1000]]);
  const changed = 'nama;jenis;harga;hpp;sku;stok\nOli 1 liter;part;60.000;45.000;OLI-1;20\n';
  const { rows } = await previewImport(store, 'products', changed);
  expect(rows[0]?.warnings).toEqual([
    'harga modal diabaikan (mengikuti rata-rata stok Rp40.000)',
    'stok awal diabaikan (barang sudah punya riwayat stok; ubah lewat Stok opname)',
    'diubah: nama, harga jual',
  ]);
  await importFile(store, 'products', changed);
  expect(catalogue()).toContainEqual(['Oli 1 liter', '', 60_000, 40_000, 'OLI-1', 'oli', 'kaleng', 11_000]);
});

test.each([
  ['harga;hpp', '40.000;60.000', '15.000;9.000', /^Kebanyakan harga jual di bawah harga modal/],
  ['harga;harga motor', '18;', ';75', /^Kebanyakan harga di bawah Rp1.000/],
])(
  'above the preview stands what looks wrong with most prices of a list: %s',
  async (titles, doubtful, right, note) => {
    const notes = async (...prices: string[]) => {
      const rows = prices.map((price, index) => `Barang ${index};${price}`);
      return (await previewImport(store, 'products', [`nama;${titles}`, ...rows].join('\n'))).notes;
    };
    expect(await notes(doubtful, doubtful, right)).toContainEqual(expect.stringMatching(note));
    expect(await notes('50.000;40.000', '50.000;40.000', doubtful)).not.toContainEqual(expect.stringMatching(note));
  },
);

test('above the preview stands how many goods get no stock from the list, unless they have it', async () => {
  const list = 'nama;harga;stok\nOli;50.000;24\nBusi;18.000;30\n';
  const stockNotes = async () =>
    (await previewImport(store, 'products', list)).notes.filter((note) => note.startsWith('Stok '));
  await sell(store, [[addGoods(store, { name: 'Oli' }), 2000]]);
  const ofOil = [expect.stringMatching(/^Stok 1 barang di file tidak dipakai/)];
  expect(await stockNotes()).toEqual(ofOil);
  await importFile(store, 'products', list);
  expect(await stockNotes()).toEqual(ofOil);
});

test('above the preview stands how many names are new in a list that is mostly known', async () => {
  const list = (name: string) => `nama;harga;stok\n${name};50.000;6\nBusi;18.000;5\nAki;300.000;1\n`;
  const nameNotes = async (name: string) =>
    (await previewImport(store, 'products', list(name))).notes.filter((note) => note.includes('nama'));
  expect(await nameNotes('WD-40 333ml')).toEqual([]);
  await importFile(store, 'products', list('WD-40 333ml'));
  expect(await nameNotes('WD-40 333ml')).toEqual([]);
  expect(await nameNotes('WD-40 333 ml')).toEqual([expect.stringMatching(/^1 nama belum ada di sini/)]);
});

test('the row of something new names what it may be, written in another way', async () => {
  addService(store, 'Tune up', 75_000);
  for (const name of ['Busi C7HSA', 'Oli 5W-30', 'Selang 1.5', 'Gir 14-35']) addGoods(store, { name });
  const warnings = async (titles: string, ...rows: string[]) =>
    (await previewImport(store, 'products', [titles, ...rows].join('\n'))).rows.map((row) => row.warnings.join());
  const isSame = (name: string) => `sudah ada "${name}": sama? Samakan namanya di file`;
  expect(await warnings('nama;harga', 'busi c7-hsa;9000', 'Oli 5W30;9000', 'Gir 14 35;9000', 'Tune-up;9000')).toEqual(
    ['Busi C7HSA', 'Oli 5W-30', 'Gir 14-35', 'Tune up'].map(isSame),
  );
  const others = ['Busi C7HSA;part;9000', 'Busi C-70;part;9000', 'Selang 15;part;9000', 'Gir 1435;part;9000'];
  expect(await warnings('nama;jenis;harga', ...others, 'Tune-up;part;9000')).toEqual([
    'diubah: harga jual',
    ...['', '', '', ''],
  ]);
});

test('a second row of titles is called so', async () => {
  expect(await problems('Nama Barang;Harga;\n;BELI;JUAL\nBusi;9000;15000\n')).toEqual([
    'tanpa nama, tampaknya ini judul kolom. Hapus baris ini dari file',
    '',
  ]);
  expect(await problems('Nama Barang;Harga\n;9000\n')).toEqual(['nama wajib diisi']);
});

test('a price list without kinds changes what it knows, adds parts, and shows both prices', async () => {
  addService(store, 'Ganti oli', 20_000);
  const list = 'No;Nama Barang;Harga\n1;Ganti oli;0\n2;Busi;15.000\n';
  const { rows, notes } = await previewImport(store, 'products', list);
  expect(rows.map(({ values }) => values)).toEqual([['harga jual: Rp20.000 → Rp0'], ['harga jual: Rp15.000']]);
  expect(notes).toEqual([
    expect.stringMatching(/^1 nama belum ada/),
    'Tanpa kolom jenis: data baru dicatat sebagai part (sparepart).',
    'Kolom "No" tidak dikenal dan diabaikan',
  ]);
  await importFile(store, 'products', list);
  expect(catalogue()).toEqual([
    ['Ganti oli', '', 0, 0, null, null, null, null],
    ['Busi', '', 15_000, 0, null, null, 'pcs', null],
  ]);
});

test('what was renamed here keeps its name when the list comes again with its code, and gets the new price', async () => {
  await importFile(store, 'products', 'nama;harga;sku\nOli;55.000;A\n');
  store.database.execute("UPDATE items SET name = 'Oli MPX'");
  addProduct(store, goods({ name: 'Oli' }));
  const { rows } = await previewImport(store, 'products', 'nama;harga;sku\nOli;60.000;A\n');
  expect(rows).toMatchObject([{ warnings: ['nama tidak diubah: kini bernama "Oli MPX"', 'diubah: harga jual'] }]);
});

test('goods that were renamed here are not brought in again, but others that now have their old name are', async () => {
  await importFile(store, 'products', 'nama;harga;sku;stok\nOli;55.000;A;12\nBusi;15.000;;30\n');
  store.database.execute("UPDATE items SET name = name || ' lama'");
  const { rows } = await previewImport(store, 'products', 'nama;harga;sku;stok\nOli;60.000;B;5\nBusi;15.000;;30\n');
  expect(rows).toMatchObject([
    { action: 'create', errors: [] },
    { action: 'unchanged', warnings: ['tidak diubah: kini bernama "Busi lama"'] },
  ]);
});

test('of several blanks in a name one stays, and the list still knows what earlier versions stored with all', async () => {
  const list = (price: string) => `nama;jenis;harga\nYamalube  Sport;part;${price}\nGanti  oli;jasa;20.000\n`;
  const items = () => store.database.selectAll('SELECT id, name FROM items ORDER BY rowid');
  await importFile(store, 'products', list('50.000'));
  // An earlier version on another phone gives them the same ids.
  expect(items()).toEqual([
    { id: importedId('item', 'Yamalube  Sport'), name: 'Yamalube Sport' },
    { id: importedId('service', 'Ganti  oli'), name: 'Ganti oli' },
  ]);
  expect(await importFile(store, 'products', list('50.000'))).toMatchObject({ unchanged: 2 });

  store.database.execute("UPDATE items SET name = replace(name, ' ', '  ')");
  addProduct(store, goods({ name: 'Yamalube Sport' }));
  expect(await importFile(store, 'products', list('60.000'))).toMatchObject({ updated: 1, unchanged: 1 });
  expect(catalogue().map(([name, , price]) => [name, price])).toEqual([
    ['Yamalube  Sport', 60_000],
    ['Ganti  oli', 20_000],
    ['Yamalube Sport', expect.any(Number)],
  ]);

  store.database.execute("UPDATE items SET name = name || ' lama'");
  expect(await importFile(store, 'products', list('70.000'))).toMatchObject({ unchanged: 2 });
});

test('a "Jenis" that tells oil from tyres is a category, and what has prices by vehicle is a service', async () => {
  const list = 'nama;jenis;harga;harga motor\nYamalube;Pelumas;65.000;\nGanti oli;Jasa;15.000;\nTune up;;;75.000\n';
  const { notes } = await previewImport(store, 'products', list);
  expect(notes).toEqual([
    'Isi kolom jenis dibaca sebagai kategori. Selain jasa, data baru dicatat sebagai part (sparepart).',
  ]);
  await importFile(store, 'products', list);
  expect(catalogue().map(([name, variant, , , , category]) => [name, variant, category])).toEqual([
    ['Yamalube', '', 'Pelumas'],
    ['Ganti oli', '', 'Jasa servis'],
    ['Tune up', 'Motor', 'Jasa servis'],
  ]);
});

test('a price list changes prices and nothing else', async () => {
  const { database } = store;
  const known = { taxable: false, favorite: true, categoryId: categoryId('Umum'), unitId: unitId(store, 'l') };
  addProduct(store, goods({ ...known, name: 'Oli', sku: 'OLI', costPrice: 9000, minStockMilli: 2500 }));
  addProduct(store, withVariants([{ sku: 'CUCI' }], { ...known, name: 'Cuci', itemType: 'SERVICE' }));
  // Also columns that are added later.
  for (const table of ['items', 'item_variants']) {
    const empty = database
      .selectAll<{ name: string; type: string }>('SELECT name, type FROM pragma_table_info(?)', [table])
      .filter(({ name }) => database.selectOne(`SELECT 1 FROM ${table} WHERE ${name} IS NULL`) && name !== 'deleted_at')
      .map(({ name, type }) => `${name} = coalesce(${name}, ${type === 'TEXT' ? "'x' || rowid" : 45})`);
    database.execute(`UPDATE ${table} SET ${empty.join(', ')}`);
  }
  const rows = () =>
    ['items', 'item_variants'].flatMap((table) =>
      database
        .selectAll(`SELECT * FROM ${table} ORDER BY rowid`)
        .map(({ sell_price, updated_at, version, ...others }) => others),
    );
  const before = rows();
  await importFile(store, 'products', 'nama;harga\nOli;55.000\nCuci;25.000\n');
  expect(rows()).toEqual(before);
  expect(catalogue().map(([name, , price]) => [name, price])).toEqual([
    ['Oli', 55_000],
    ['Cuci', 25_000],
  ]);
});

test('a hidden twin keeps no price list from naming the other', async () => {
  const [shown, hidden] = [addService(store, 'Cuci', 20_000), addService(store, 'Cuci', 30_000)];
  const priceList = 'nama;jenis;harga\nCuci;jasa;25.000\n';
  expect((await previewImport(store, 'products', priceList)).rows[0]?.errors).toHaveLength(1);
  store.database.execute('UPDATE items SET archived = 1 WHERE id = (SELECT item_id FROM item_variants WHERE id = ?)', [
    hidden,
  ]);
  await importFile(store, 'products', priceList);
  expect(store.database.selectAll('SELECT id, sell_price AS price FROM item_variants ORDER BY rowid')).toEqual([
    { id: shown, price: 25_000 },
    { id: hidden, price: 30_000 },
  ]);
});

test('a service gets the category that a file names, and keeps the prices that it does not', async () => {
  addService(store, 'Cuci', 20_000);
  await importFile(store, 'products', file.split('\n').slice(0, 2).join('\n'));
  await importFile(store, 'products', 'nama;jenis;kategori;harga motor\nTune up;jasa;Salon;80.000\nCuci;jasa;Salon;\n');
  expect(catalogue().map(([name, variant, price, , , category]) => [name, variant, price, category])).toEqual([
    ['Cuci', '', 20_000, 'Salon'],
    ['Tune up', 'Motor', 80_000, 'Salon'],
    ['Tune up', 'Mobil besar', 250_000, 'Salon'],
  ]);
});

test('goods without category and unit do not get those that the file brings for others', async () => {
  addProduct(store, goods({ name: 'Busi', unitId: null }));
  const titles = 'nama;jenis;harga;kategori;satuan\n';
  await importFile(store, 'products', `${titles}Oli;part;55.000;Pelumas;kaleng\nBusi;part;20.000;;\n`);
  expect(catalogue().map(([name, , price, , , category, unit]) => [name, price, category, unit])).toEqual([
    ['Busi', 20_000, null, null],
    ['Oli', 55_000, 'Pelumas', 'kaleng'],
  ]);
});

test('each row of a product with variants changes its own', async () => {
  const variants = [
    { name: '800 ml', sku: 'A', sellPrice: 40_000 },
    { name: '1 l', sku: 'B', sellPrice: 50_000 },
    { name: '4 l', sku: 'C', sellPrice: 180_000 },
  ];
  addProduct(store, withVariants(variants, { name: 'Oli', unitId: unitId(store, 'btl') }));
  const titles = 'nama;jenis;harga;sku;kategori\n';
  await importFile(store, 'products', `${titles}Oli;part;45.000;A;\nOli;part;50.000;B;\n`);
  expect(catalogue().map((row) => row.slice(1, 5))).toEqual([
    ['800 ml', 45_000, 0, 'A'],
    ['1 l', 50_000, 0, 'B'],
    ['4 l', 180_000, 0, 'C'],
  ]);
  expect(await problems(`${titles}Oli;part;1;A;Umum\nOli;part;1;B;Salon\nOli;part;1;;\n`)).toEqual([
    '',
    'kategori berbeda dengan baris 2 (satu produk)',
    'produk "Oli" punya beberapa varian. Isi SKU atau barcode agar jelas yang mana',
  ]);
});

test('rows that can not be saved say why', async () => {
  addProduct(store, goods({ name: 'Busi', sku: 'BUSI' }));
  const units = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 10_000, barcode: 'BOX', sellPrice: null }];
  addProduct(store, goods({ name: 'Filter', barcode: '899', unitId: unitId(store, 'pcs'), units }));
  const rows = {
    ';part;1;;;;': 'nama wajib diisi',
    'Kampas;;1;;;;': 'jenis wajib diisi',
    'Kampas;ban;1;;;;': 'jenis "ban" tidak dikenal. Pilih: jasa / part',
    'Kampas;part;;;;;': 'harga jual wajib diisi untuk part baru',
    'Bubut;jasa;;;;;': 'harga jual wajib diisi untuk jasa baru',
    'Poles;jasa;;0;;;': 'harga jual wajib diisi untuk jasa baru',
    'Las;jasa;1;1;;;': 'isi harga jual ATAU harga per jenis kendaraan, jangan keduanya',
    'Busi;jasa;1;;;;': '"Busi" sudah ada sebagai part. Pakai nama atau kode lain',
    'Busi;part;1;;BUSI;899;': 'SKU milik produk "Busi", tetapi barcode milik produk "Filter"',
    'Filter;part;1;;BUSI;;': 'nama "Filter" sudah dipakai produk lain',
    'Ban;part;1;;;BOX;': 'Barcode "BOX" sudah dipakai satuan box produk "Filter"',
    'Rem;part;1;;R;;2,5': 'stok awal harus bilangan bulat: "2,5" (satuan "pcs" tidak boleh desimal)',
    'Aki;part;1;;;8,99E+12;':
      'barcode "8,99E+12" ditulis Excel dalam format ilmiah (E+). Ubah kolom ke format Angka / Teks lalu ketik ulang',
    'REM;part;1;;R;;': 'nama sama dengan baris 13; SKU sama dengan baris 13',
    // What is free has a price.
    'Cek;jasa;0;;;;': '',
    'Stiker;part;0;;;;': '',
  };
  const titles = 'nama;jenis;harga;harga motor;sku;barcode;stok\n';
  expect(await problems(titles + Object.keys(rows).join('\n'))).toEqual(Object.values(rows));
});

test('the preview names what the store itself would refuse', async () => {
  const { database, context } = store;
  saveServicePackage(context, { itemId: null, name: 'Tune up', prices: { MOTOR: 75_000 } });
  addProduct(store, goods({ name: 'Oli', unitId: unitId(store, 'l'), minStockMilli: 2500 }));
  addProduct(store, withVariants([{ name: 'A', sku: 'A' }, { name: 'B' }], { name: 'Busi' }));
  database.execute("UPDATE item_variants SET name = '' WHERE name = 'B'");
  const list = 'nama;sku;satuan;harga;harga motor\nTune up;;;;0\nOli;;botol;;\nBusi;A;;9000;\n';
  expect(await problems(list)).toEqual([
    'Isi harga paket',
    'stok minimum produk ini desimal, satuan "btl" tidak boleh desimal',
    expect.stringContaining('produk "Busi" punya lebih dari satu varian, jadi setiap varian butuh nama'),
  ]);
});

test('who may not know what goods cost brings none in, and nobody else brings anything', async () => {
  const sheet = 'nama;jenis;harga;COGS\nOli;part;50.000;40.000\n';
  store.database.execute(
    `UPDATE roles SET permissions_json = '["settings.manage","catalog.manage"]' WHERE system_role = 'ADMIN'`,
  );
  workAs(store, addStaff(store, 'Budi', 'ADMIN'));
  const { notes } = await previewImport(store, 'products', sheet);
  expect(notes).toEqual(['Kolom harga modal diabaikan (butuh akses "Lihat harga modal")']);
  await importFile(store, 'products', sheet);
  expect(catalogue()).toEqual([['Oli', '', 50_000, 0, null, null, 'pcs', null]]);
  await expect(importFile(store, 'customers', 'nama;hp\nAni;0812345678\n')).rejects.toMatchObject({
    code: 'FORBIDDEN',
  });
});
