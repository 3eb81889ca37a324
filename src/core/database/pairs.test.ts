/*
 * Lets two phones add the same pair apart from each other and checks that one row is left once
 * they have met. `beforeEach` gives both the same goods, service and kit; the tests then change
 * the stores, let the devices meet and compare the live rows. The last test makes a doubled pair
 * by hand and has `dropDoubledPairs` clear it.
 */
import { beforeEach, expect, test } from 'vitest';
import { type Device, SyncedDevices } from '../../testing/synced-devices.ts';
import { addGoods, addService, unitId } from '../../testing/test-products.ts';
import type { TestStore } from '../../testing/test-store.ts';
import type { Row } from '../schema/contract.ts';
import { nowIso } from '../time.ts';
import { dropDoubledPairs } from './pairs.ts';
import { insertRow } from './rows.ts';

let devices: SyncedDevices;
let ani: Device;
let budi: Device;
let oil: string;
let service: string;
let kit: string;
beforeEach(async () => {
  devices = new SyncedDevices();
  ani = await devices.begin();
  await devices.on(ani, (store) => {
    oil = addGoods(store, { name: 'Oli' });
    service = addService(store, 'Ganti oli', 30_000);
    const components = [{ componentVariantId: addGoods(store, { name: 'Filter' }), qtyMilli: 1000 }];
    addGoods(store, { name: 'Paket', itemType: 'COMPOSITE', components });
    kit = itemNamed(store, 'Paket');
  });
  // Has to come before the other phone joins, so that both know the goods under the same ids and
  // can add the same pair.
  await devices.sync(ani);
  budi = await devices.join();
});

const itemNamed = ({ database }: TestStore, name: string) =>
  database.selectOne<{ id: string }>('SELECT id FROM items WHERE name = ?', [name])?.id as string;

type Pairs = 'item_components' | 'service_package_parts' | 'variant_units';
/**
 * Sorted by id, so that the lists of two devices can be compared as they are.
 */
const live = <Name extends Pairs>({ store: { database } }: Device, table: Name) =>
  database.selectAll<Row<Name>>(`SELECT * FROM ${table} WHERE deleted_at IS NULL ORDER BY id`);

const putOilIntoService = ({ call }: TestStore, qtyMilli: number) =>
  call.priceList.savePackageParts(service, { parts: [{ variantId: oil, qtyMilli }], isFixedPrice: false });

// `count` is what is left after the meeting: 2 for the kit, which already holds its filter, 1
// where nothing was before.
test.each<[table: Pairs, count: number, add: (store: TestStore) => unknown]>([
  ['service_package_parts', 1, (store) => putOilIntoService(store, 1000)],
  [
    'item_components',
    2,
    async ({ call }) => {
      const { form } = await call.catalog.loadProductEditor(kit, true);
      const components = [...form.components, { componentVariantId: oil, label: 'Oli', unitCode: 'l', qty: '2' }];
      await call.catalog.saveProductForm({ ...form, components });
    },
  ],
  [
    'variant_units',
    1,
    async (store) => {
      const { form } = await store.call.catalog.loadProductEditor(itemNamed(store, 'Oli'), false);
      const box = { id: null, unitId: unitId(store, 'box'), factor: '12', price: '', barcode: '' };
      await store.call.catalog.saveProductForm({ ...form, units: [box] });
    },
  ],
])('%s: what two phones add is there once', async (table, count, add) => {
  for (const device of devices.all) await devices.on(device, add);
  await devices.meet();
  expect(live(ani, table)).toHaveLength(count);
  expect(live(budi, table)).toEqual(live(ani, table));
});

test('of what older versions have doubled, the one that was changed last stays', async () => {
  const parts = () =>
    devices.all.map((device) => live(device, 'service_package_parts').map(({ qty_milli }) => qty_milli));
  await devices.on(ani, (store) => putOilIntoService(store, 1000));
  await devices.meet();
  const [part] = live(ani, 'service_package_parts') as [Row<'service_package_parts'>];
  await devices.on(ani, ({ database }) => {
    // The twin has the same pair under another id and a later `updated_at`, so it stays and the
    // row with 1000 goes.
    insertRow(database, 'service_package_parts', { ...part, id: 'twin', qty_milli: 2000, updated_at: nowIso() });
    dropDoubledPairs(database);
  });
  // One list for each device: the second has not synced yet and still holds 1000.
  expect(parts()).toEqual([[2000], [1000]]);
  // Who hasn't heard of that changes the one that is gone.
  await devices.on(budi, (store) => putOilIntoService(store, 3000));
  await devices.meet();
  // 3000 is the latest change, so it wins on both, although it was made to the row that the first
  // phone had dropped.
  expect(parts()).toEqual([[3000], [3000]]);
});
