import { beforeEach, expect, test } from 'vitest';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { expectRefusals, sell } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { stepOnTwoPhones } from '../testing/two-phones.ts';
import { postStockOpname } from './opname-steps.ts';
import type { OpnameStart } from './start-opname.ts';

let store: TestStore;
let categoryId: string;
let oil: string;
let plugs: string;

beforeEach(() => {
  store = openWorkshop();
  const category = store.database.selectOne<{ id: string }>('SELECT id FROM categories');
  categoryId = (category as { id: string }).id;
  const costPrice = 20_001;
  oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), costPrice, initialStockMilli: 10_000, categoryId });
  plugs = addGoods(store, { unitId: unitId(store, 'pcs'), costPrice, initialStockMilli: 10_000 });
});

const start = (change: Partial<OpnameStart> = {}) =>
  store.call.inventory.createStockOpname({ scope: 'ALL', categoryId: null, variantIds: [], note: '', ...change });

const load = (id: string) => store.call.inventory.getStockOpname(id);

/** Saves counts by the name of the goods. */
async function count(id: string, counts: Record<string, number | null>, reason?: string): Promise<void> {
  const { lines } = await load(id);
  const entries = lines
    .filter(({ name }) => name in counts)
    .map(({ id: lineId, name }) => ({ lineId, countedMilli: counts[name] ?? null, ...(reason && { reason }) }));
  await store.call.inventory.saveOpnameCounts(id, entries);
}

const stockOf = (variantId: string) =>
  store.database.selectOne<{ milli: number }>('SELECT on_hand_milli AS milli FROM stock_levels WHERE variant_id = ?', [
    variantId,
  ])?.milli;

test.each([
  ['a count after a sale', 2000, 7000, 5000],
  ['a count before a sale', 2000, 10_000, 8000],
  ['nothing left, though some was sold', 8000, 0, -8000],
  ['more than there should be', 0, 12_500, 12_500],
])('%s moves the stock by what differs from its beginning', async (_, soldMilli, countedMilli, left) => {
  const { id, number } = await start();
  if (soldMilli > 0) await sell(store, [[oil, soldMilli]]);
  await count(id, { Oli: countedMilli });
  expect(await load(id)).toMatchObject({
    countedCount: 1,
    lines: [
      { name: 'Busi', countedMilli: null },
      { name: 'Oli', systemMilli: 10_000, currentMilli: 10_000 - soldMilli, countedMilli },
    ],
  });
  const adjusted = countedMilli === 10_000 ? 0 : 1;
  expect(await store.call.inventory.postStockOpname(id)).toEqual({ adjusted, counted: 1 });
  expect([stockOf(oil), stockOf(plugs)]).toEqual([left, 10_000]);
  const { movements } = await store.call.catalog.loadVariantStockCard(oil);
  expect(movements.filter(({ type }) => type === 'OPNAME')).toMatchObject(
    adjusted ? [{ refNumber: number, reason: `Selisih stock opname ${number}` }] : [],
  );
});

test('what nobody touched keeps what is stored', async () => {
  const { inventory } = store.call;
  const { id } = await start({ note: ' akhir bulan ' });
  await count(id, { Oli: 8500, Busi: 9000 }, 'pecah');
  const [plugLine, oilLine] = (await load(id)).lines.map((line) => line.id) as [string, string];
  await inventory.saveOpnameCounts(id, [
    { lineId: plugLine, reason: ' ' },
    { lineId: oilLine, countedMilli: null },
  ]);
  expect(await load(id)).toMatchObject({
    note: 'akhir bulan',
    diffValue: -20_001,
    lines: [
      { countedMilli: 9000, reason: null },
      { countedMilli: null, reason: 'pecah' },
    ],
  });
  expect(await inventory.listStockOpnames()).toMatchObject([
    { userName: 'Ani', itemCount: 2, countedCount: 1, diffCount: 1 },
  ]);
});

test('a count holds all goods, those of a category, or the chosen ones', async () => {
  addGoods(store, { name: 'Lama' });
  store.database.execute("UPDATE items SET archived = 1 WHERE name = 'Lama'");
  const service = addService(store, 'Servis', 0);
  const names = async (change: Partial<OpnameStart>) =>
    (await load((await start(change)).id)).lines.map(({ name }) => name);
  expect(await names({})).toEqual(['Busi', 'Oli']);
  expect(await names({ scope: 'CATEGORY', categoryId })).toEqual(['Oli']);
  expect(await names({ scope: 'SELECTED', variantIds: [plugs, service] })).toEqual(['Busi']);
  await expectRefusals(store, () => start({ scope: 'SELECTED', variantIds: [service] }), [
    ['INVALID', 'Tidak ada barang untuk di-opname', () => undefined],
  ]);
});

test('a fraction of a piece is found out before any stock has moved', async () => {
  const { id } = await start();
  await count(id, { Oli: 2500, Busi: 2500 });
  await expectRefusals(store, () => store.call.inventory.postStockOpname(id), [
    ['INVALID', 'Jumlah hitung harus bilangan bulat untuk satuan ini', () => count(id, { Oli: null, Busi: null })],
    ['INVALID', 'Belum ada barang yang dihitung', () => store.call.inventory.cancelStockOpname(id)],
    ['INVALID', 'Stock opname sudah diposting/dibatalkan dan tidak bisa diubah', () => undefined],
  ]);
  expect([stockOf(oil), stockOf(plugs)]).toEqual([10_000, 10_000]);
});

test('two phones that post a count move the goods once', async () => {
  const { id } = await start();
  await count(id, { Oli: 7500, Busi: 12_000 });
  stepOnTwoPhones(store, () => postStockOpname(store.context, id));
  expect([stockOf(oil), stockOf(plugs)]).toEqual([7500, 12_000]);
});

test('a clerk counts the own outlet and learns nothing of costs', async () => {
  const { database, call } = store;
  const main = currentLocationId(database);
  const { id } = await start();
  await count(id, { Oli: 7500 });
  manageOutlet(database, addOutlet(store, 'Cabang'));
  const other = await start();
  database.execute(`UPDATE roles SET permissions_json = '["inventory.view"]' WHERE system_role = 'GUDANG'`);
  workAs(store, addStaff(store, 'Budi', 'GUDANG', { location_ids_json: JSON.stringify([main]) }));

  expect((await call.inventory.listStockOpnames()).map((opname) => opname.id)).toEqual([id]);
  expect(await load(id)).toMatchObject({ diffValue: null });
  await expect(load(other.id)).rejects.toMatchObject({ code: 'OTHER_OUTLET' });
});
