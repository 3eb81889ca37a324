import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { PackageChange, PackagePartInput } from './save-package.ts';

let store: TestStore;
let service: string;
let oil: string;
let filter: string;
let plug: string;
beforeEach(() => {
  store = openWorkshop();
  service = addService(store, 'Ganti oli', 100_000);
  [oil, filter, plug] = ['Oli', 'Filter', 'Busi'].map((name) => addGoods(store, { name })) as [string, string, string];
});

const part = (variantId: string, qtyMilli = 1000): PackagePartInput => ({ variantId, qtyMilli });
const save = (parts: PackagePartInput[], change: Partial<PackageChange> = {}, variantId = service) =>
  store.call.priceList.savePackageParts(variantId, { parts, ...change });
const rows = () =>
  store.database
    .selectAll<Row<'service_package_parts'>>('SELECT * FROM service_package_parts ORDER BY rowid')
    .map(({ part_variant_id, sort, version, deleted_at }) => [
      part_variant_id,
      sort,
      version,
      ...(deleted_at === null ? [] : ['deleted']),
    ]);

test('two people change the same package, and each changes only what they touched', async () => {
  await save([part(oil, 800), part(filter), part(plug)], { isFixedPrice: true });
  await save([], { removed: [filter] });
  await save([part(plug, 4000)]);
  expect(await store.call.priceList.loadServicePackage(service)).toMatchObject({
    parts: [
      { name: 'Oli', qtyMilli: 800 },
      { name: 'Busi', qtyMilli: 4000 },
    ],
    isFixedPrice: true,
  });
  await save([part(filter)]);
  expect(rows()).toEqual([
    [oil, 0, 1],
    [filter, 3, 3],
    [plug, 2, 2],
  ]);
});

test('what is named twice comes along in both quantities', async () => {
  await save([part(oil, 1000), part(filter), part(oil, 2000)]);
  expect((await store.call.priceList.loadServicePackage(service)).parts).toMatchObject([
    { name: 'Oli', qtyMilli: 3000 },
    { name: 'Filter', qtyMilli: 1000 },
  ]);
});

test('a fixed price is noted without settling anything else about the workshop', async () => {
  writeSetting(store.database, 'workshop', { fixedPricePackages: ['other'] });
  await save([part(oil)], { isFixedPrice: true });
  expect(workshopSettings(store.database).fixedPricePackages).toEqual(['other', service]);
  await save([part(oil)], { isFixedPrice: false });
  const { value_json } = store.database.selectOne("SELECT value_json FROM settings WHERE key = 'workshop'") ?? {};
  expect(JSON.parse(String(value_json))).toEqual({ fixedPricePackages: ['other'] });
});

test.each<[string, () => Promise<void>, string]>([
  [
    'too many parts',
    () => save(Array.from({ length: 30 }, (_, at) => part(addGoods(store, { name: `Baut ${at}` })))),
    'Isi paket maksimal 30 part',
  ],
  ['nothing of a part', () => save([part(oil, 0)]), 'Jumlah harus lebih dari 0'],
  ['work among the parts', () => save([part(service)]), 'Ganti oli adalah jasa — isi paket hanya part / barang'],
  ['goods as a package', () => save([], {}, oil), 'Paket servis harus berupa jasa'],
  ['a part that is gone', () => save([part('gone')]), 'Produk / jasa tidak ditemukan'],
])('refused: %s', async (_, saveIt, message) => {
  await save([part(filter)]);
  await expect(saveIt()).rejects.toThrow(message);
  expect(rows()).toEqual([[filter, 0, 1]]);
});
