import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../../core/schema/contract.ts';
import { writeSetting } from '../../core/settings.ts';
import { workshopSettings } from '../../store/workshop-settings.ts';
import { addGoods, addService } from '../../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import type { PackagePartInput } from './save-package.ts';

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
const save = (parts: PackagePartInput[], isFixedPrice = false, variantId = service) =>
  store.call.workshop.savePackageParts(variantId, { parts, isFixedPrice });
const rows = () =>
  store.database
    .selectAll<Row<'service_package_parts'>>('SELECT * FROM service_package_parts ORDER BY rowid')
    .map(({ part_variant_id, sort, version, deleted_at }) => [
      part_variant_id,
      sort,
      version,
      ...(deleted_at === null ? [] : ['deleted']),
    ]);

test('a service brings its parts, and only those that change are written again', async () => {
  await save([part(oil, 800), part(filter), part(plug)], true);
  expect(await store.call.workshop.loadServicePackage(service)).toMatchObject({
    parts: [{ name: 'Oli', qtyMilli: 800 }, { name: 'Filter' }, { name: 'Busi' }],
    isFixedPrice: true,
  });
  await save([part(oil, 800), part(plug)], true);
  expect(rows()).toEqual([
    [oil, 0, 1],
    [filter, 1, 2, 'deleted'],
    [plug, 1, 2],
  ]);
  await save([part(oil, 800), part(plug), part(filter)], true);
  expect(rows()).toEqual([
    [oil, 0, 1],
    [filter, 2, 3],
    [plug, 1, 2],
  ]);
});

test('a fixed price is noted without settling anything else about the workshop', async () => {
  writeSetting(store.database, 'workshop', { fixedPricePackages: ['other'] });
  await save([part(oil)], true);
  expect(workshopSettings(store.database).fixedPricePackages).toEqual(['other', service]);
  await save([part(oil)], false);
  const { value_json } = store.database.selectOne("SELECT value_json FROM settings WHERE key = 'workshop'") ?? {};
  expect(JSON.parse(String(value_json))).toEqual({ fixedPricePackages: ['other'] });
});

test.each<[string, () => Promise<void>, string]>([
  ['too many parts', () => save(Array.from({ length: 31 }, () => part(oil))), 'Isi paket maksimal 30 part'],
  ['nothing of a part', () => save([part(oil, 0)]), 'Jumlah harus lebih dari 0'],
  ['work among the parts', () => save([part(service)]), 'Ganti oli adalah jasa — isi paket hanya part / barang'],
  ['goods as a package', () => save([], false, oil), 'Paket servis harus berupa jasa'],
  ['a part that is gone', () => save([part('gone')]), 'Produk / jasa tidak ditemukan'],
])('refused: %s', async (_, saveIt, message) => {
  await save([part(filter)]);
  await expect(saveIt()).rejects.toThrow(message);
  expect(rows()).toEqual([[filter, 0, 1]]);
});
