import { expect, test } from 'vitest';
import { type Device, SyncedDevices } from '../../testing/synced-devices.ts';
import { importFile } from '../../testing/test-imports.ts';
import { addOutlet, workAs } from '../../testing/test-staff.ts';

/** As an owner writes it: numbered, with categories as "Jenis", dashes for nothing, and a sum below. */
const priceList = (oil: string, brush: string) => `DAFTAR HARGA BENGKEL MAJU;;;;;;;;
;;;;;;;;
No;Nama Barang;Jenis;Satuan;Harga Beli;Harga Jual;Harga Motor;Stok;Barcode
1;Yamalube 1 l;Oli;botol;Rp 42.000;Rp ${oil};;12;="0899123456789"
2;NGK C7HSA;Busi;pcs;9.000;15.000;;30;-
3;IRC 80/90;Ban;roll;150.000;185.000;;4;-
4;${brush};Rem;set;-;45.000;;-;-
5;Setel rantai;-;-;-;-;10.000;-;-
;TOTAL;;;;;;46;
`;

const customerList = (budi: string) => `Nama Pelanggan;No. HP;Alamat;Poin;Hutang;Dibayar;Sisa Hutang;Jatuh Tempo
${budi};0812-3456-7801;Jl. Melati 5;120;200.000;125.000;75.000;31/12/2026
Siti;'081234567802;-;-;-;-;-;-
Eko;81234567803;;30;50.000;0;50.000;
TOTAL;;;150;250.000;125.000;125.000;
`;

test('two phones bring in the lists of a shop, and once more after a change: everything is there once', async () => {
  const devices = new SyncedDevices();
  const ani = await devices.begin();
  const budi = await devices.join();
  const bringIn = async (device: Device, oil: string, brush: string, name: string) => {
    expect(await devices.on(device, (store) => importFile(store, 'products', priceList(oil, brush)))).not.toBeNull();
    expect(await devices.on(device, (store) => importFile(store, 'customers', customerList(name)))).not.toBeNull();
  };
  for (const device of [ani, budi]) await bringIn(device, '55.000', 'Kampas rem', 'Budi');
  await devices.meet();

  // Names and a number are corrected in the app; the lists have a new price, a new part and another name.
  await devices.on(ani, async ({ database, call }) => {
    const idOf = (table: 'items' | 'customers', name: string) =>
      database.selectOne<{ id: string }>(`SELECT id FROM ${table} WHERE name = ?`, [name])?.id as string;
    const { form } = await call.catalog.loadProductEditor(idOf('items', 'NGK C7HSA'), false);
    await call.catalog.saveProductForm({ ...form, name: 'Busi NGK C7HSA' });
    await call.customers.updateCustomer(idOf('customers', 'Eko'), { name: 'Eko', phone: '+6285555555555' });
    await call.customers.updateCustomer(idOf('customers', 'Siti'), { name: 'Siti', phone: '+6286666666666' });
  });
  await devices.meet();
  for (const device of [budi, ani]) await bringIn(device, '57.500', 'Kampas kopling', 'Budi Santoso');
  await devices.meet();

  const both = (sql: string) => devices.all.map(({ store }) => store.database.selectAll(sql).map(Object.values));
  const goods = [
    ['Busi NGK C7HSA', 'Busi', 'pcs', 15_000, 9000, 30_000],
    ['IRC 80/90', 'Ban', 'roll', 185_000, 150_000, 4000],
    ['Kampas kopling', 'Rem', 'set', 45_000, 0, null],
    ['Kampas rem', 'Rem', 'set', 45_000, 0, null],
    ['Setel rantai', 'Jasa servis', null, 10_000, 0, null],
    ['Yamalube 1 l', 'Oli', 'btl', 57_500, 42_000, 12_000],
  ];
  const goodsSql = `SELECT i.name, c.name AS category, u.code, v.sell_price, v.cost_price,
      (SELECT sum(on_hand_milli) FROM stock_levels WHERE variant_id = v.id) AS stock
    FROM items i JOIN item_variants v ON v.item_id = i.id LEFT JOIN categories c ON c.id = i.category_id
      LEFT JOIN units u ON u.id = i.unit_id ORDER BY i.name`;
  expect(both(goodsSql)).toEqual([goods, goods]);
  const customers = [
    ['Budi Santoso', '+6281234567801', 120, 75_000],
    ['Eko', '+6285555555555', 30, 50_000],
    ['Siti', '+6286666666666', 0, null],
  ];
  const customersSql = `SELECT name, phone, points, (SELECT sum(amount) FROM receivables r WHERE r.customer_id = c.id) AS debt
    FROM customers c WHERE merged_into IS NULL ORDER BY name`;
  expect(both(customersSql)).toEqual([customers, customers]);
  const doubled = `SELECT name FROM categories GROUP BY name HAVING count(*) > 1
    UNION ALL SELECT code FROM units GROUP BY code HAVING count(*) > 1`;
  expect(both(doubled)).toEqual([[], []]);
});

test('an outlet that brings in the list after another one has its own stock, once', async () => {
  const devices = new SyncedDevices();
  const main = await devices.begin();
  const east = String(await devices.on(main, (store) => addOutlet(store, 'Timur')));
  await devices.sync(main);
  const branch = await devices.join();
  const owner = branch.store.context.session.userId;
  await devices.on(branch, ({ call }) => call.store.moveDeviceOutlet(east));
  workAs(branch.store, owner);
  const list = (stock: number) => `nama;harga;hpp;stok\nBan;255.000;200.000;${stock}\n`;
  await devices.on(main, (store) => importFile(store, 'products', list(10)));
  await devices.meet();
  for (const _ of ['once', 'again']) await devices.on(branch, (store) => importFile(store, 'products', list(4)));
  await devices.meet();
  const stock = devices.all.map(({ store }) =>
    store.database.selectAll('SELECT on_hand_milli FROM stock_levels ORDER BY 1').map(Object.values),
  );
  expect(stock).toEqual(Array(2).fill([[4000], [10_000]]));
});
