import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { stepOnTwoPhones } from '../testing/two-phones.ts';
import { recordStockMovement } from './ledger.ts';
import { receiveStockTransfer } from './receive-transfer.ts';
import { sendStockTransfer } from './send-transfer.ts';

let store: TestStore;
let shop: string;
let branch: string;
let oil: string;
let plugs: string;

beforeEach(() => {
  store = openWorkshop();
  shop = currentLocationId(store.database);
  branch = addOutlet(store, 'Cabang');
  oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), costPrice: 50_000, initialStockMilli: 10_000 });
  plugs = addGoods(store, { unitId: unitId(store, 'pcs'), costPrice: 20_000, initialStockMilli: 10_000 });
});

const create = (lines: readonly [variantId: string, qtyMilli: number][], change = {}) =>
  store.call.inventory.createStockTransfer({
    toId: branch,
    lines: lines.map(([variantId, qtyMilli]) => ({ variantId, qtyMilli })),
    note: ' ',
    ...change,
  });

async function send(...lines: [variantId: string, qtyMilli: number][]): Promise<string> {
  const { id } = await create(lines);
  await store.call.inventory.sendStockTransfer(id);
  return id;
}

/** Looks at the transfer from the other end. */
async function arriving(id: string) {
  manageOutlet(store.database, branch);
  const transfer = await store.call.inventory.loadStockTransfer(id);
  if (!transfer) throw new Error('this is where it goes');
  return transfer;
}

/** Stock and average cost at an outlet. */
function standing(locationId: string, variantId: string) {
  const level = store.database.selectOne<{ milli: number; cost: number }>(
    'SELECT on_hand_milli AS milli, avg_cost AS cost FROM stock_levels WHERE location_id = ? AND variant_id = ?',
    [locationId, variantId],
  );
  return level && [level.milli, level.cost];
}

test('goods take their cost along', async () => {
  const { inventory } = store.call;
  recordStockMovement(store.database, {
    variantId: oil,
    locationId: branch,
    type: 'INITIAL',
    qtyMilli: 1000,
    unitCost: 30_000,
  });
  const { id, number } = await create([
    [oil, 2000],
    [plugs, 4000],
    [oil, 1000],
  ]);
  expect(await inventory.loadStockTransfer(id)).toMatchObject({
    status: 'DRAFT',
    note: null,
    canSend: true,
    canReceive: false,
    canCancel: true,
    lines: [
      { name: 'Oli', sentMilli: 3000 },
      { name: 'Busi', sentMilli: 4000 },
    ],
  });
  // What counts is the average of the moment in which they leave.
  recordStockMovement(store.database, {
    variantId: oil,
    locationId: shop,
    type: 'PURCHASE_RECEIPT',
    qtyMilli: 10_000,
    unitCost: 90_000,
  });
  vi.setSystemTime(Date.now() + 1);
  await inventory.sendStockTransfer(id);
  expect(standing(shop, oil)).toEqual([17_000, 70_000]);
  expect(standing(branch, oil)).toEqual([1000, 30_000]);

  expect(await arriving(id)).toMatchObject({ status: 'SENT', canSend: false, canReceive: true, canCancel: false });
  expect(await inventory.receiveStockTransfer(id, new Map(), 'NOTE')).toEqual([]);
  expect(standing(branch, oil)).toEqual([4000, 60_000]);
  expect(standing(branch, plugs)).toEqual([4000, 20_000]);
  expect(await inventory.listStockTransfers()).toMatchObject([
    { number, status: 'RECEIVED', fromName: 'Toko Utama', toName: 'Cabang', itemCount: 2, isShort: false },
  ]);
});

test.each([
  ['NOTE', 'catatan', null, [['TRANSFER_IN', 1500]]],
  [
    'DAMAGE',
    'dicatat rusak/hilang',
    [0, 20_000],
    [
      ['DAMAGE', -500],
      ['TRANSFER_IN', 2000],
    ],
  ],
] as const)('what is missing on arrival (%s)', async (mode, words, plugsThere, movedOil) => {
  const { inventory, catalog } = store.call;
  const id = await send([plugs, 4000], [oil, 2000]);
  const [plugLine, oilLine] = (await arriving(id)).lines.map((line) => line.id) as [string, string];
  const received = new Map([
    [plugLine, 0],
    [oilLine, 1500],
  ]);
  const shortages = ['Busi kurang 4 pcs', 'Oli kurang 0.5 l'];
  expect(await inventory.receiveStockTransfer(id, received, mode)).toEqual(shortages);
  expect(standing(branch, plugs)).toEqual(plugsThere);
  expect(standing(branch, oil)).toEqual([1500, 50_000]);
  const { movements } = await catalog.loadVariantStockCard(oil);
  expect(movements.map(({ type, qtyMilli }) => [type, qtyMilli])).toEqual(movedOil);
  expect(await arriving(id)).toMatchObject({
    note: `Selisih terima (${words}): ${shortages.join('; ')}`,
    lines: [{ receivedMilli: 0 }, { receivedMilli: 1500 }],
  });
  expect(await inventory.listStockTransfers()).toMatchObject([{ isShort: true }]);
});

test('who runs an outlet takes in what comes there, and does nothing else with transfers', async () => {
  const { inventory } = store.call;
  const id = await send([plugs, 4000]);
  workAs(store, addStaff(store, 'Ita', 'MANAGER'));
  expect(await inventory.loadStockTransfer(id)).toMatchObject({ canReceive: false, canCancel: false });
  await expect(inventory.receiveStockTransfer(id, new Map(), 'NOTE')).rejects.toThrow(
    'Penerimaan transfer dilakukan di perangkat cabang "Cabang".',
  );
  expect(await arriving(id)).toMatchObject({ canReceive: true });
  await inventory.receiveStockTransfer(id, new Map(), 'NOTE');
  expect(standing(branch, plugs)).toEqual([4000, 20_000]);
});

test('a draft is given up, goods on their way come back', async () => {
  const { inventory } = store.call;
  const draft = await create([[oil, 1000]]);
  expect(await inventory.cancelStockTransfer(draft.id)).toBe(false);
  const sent = await send([oil, 4000]);
  expect(await inventory.cancelStockTransfer(sent)).toBe(true);
  expect(standing(shop, oil)).toEqual([10_000, 50_000]);
  expect((await inventory.listStockTransfers()).map(({ status }) => status)).toEqual(['CANCELLED', 'CANCELLED']);
  await expect(inventory.cancelStockTransfer(sent)).rejects.toThrow('Hanya transfer draf atau yang sedang dikirim');
});

test('goods on their way can be taken in, however many transfers came after them', async () => {
  const { inventory } = store.call;
  const id = await send([oil, 4000]);
  for (let later = 0; later < 200; later++) await inventory.cancelStockTransfer((await create([[plugs, 1000]])).id);
  manageOutlet(store.database, branch);
  expect((await inventory.listStockTransfers())[0]).toMatchObject({ id });
});

test('goods on their way to what has become a warehouse can be taken back', async () => {
  const { inventory, catalog } = store.call;
  const id = await send([oil, 4000]);
  updateWhere(store.database, 'locations', { type: 'WAREHOUSE' }, 'id = ?', [branch]);
  const offersTransfers = async () =>
    (await catalog.loadInventoryList({ search: '', lowStockOnly: false, limit: 1 })).canTransferStock;
  expect(await offersTransfers()).toBe(true);
  expect((await inventory.loadStockTransfer(id))?.canCancel).toBe(true);
  await inventory.cancelStockTransfer(id);
  expect(standing(shop, oil)).toEqual([10_000, 50_000]);
  expect(await offersTransfers()).toBe(false);
});

test('two phones that take the same step move the goods once', async () => {
  const { id } = await create([[oil, 4000]]);
  stepOnTwoPhones(store, () => sendStockTransfer(store.context, id));
  expect(standing(shop, oil)).toEqual([6000, 50_000]);
  const { lines } = await arriving(id);
  const received = new Map(lines.map((line) => [line.id, 3000]));
  stepOnTwoPhones(store, () => receiveStockTransfer(store.context, id, received, 'DAMAGE'));
  expect(standing(branch, oil)).toEqual([3000, 50_000]);
});

test('goods that were deleted on their way still arrive', async () => {
  const id = await send([oil, 4000]);
  updateWhere(store.database, 'item_variants', { deleted_at: '2026-01-01' }, 'id = ?', [oil]);
  await arriving(id);
  await store.call.inventory.receiveStockTransfer(id, new Map(), 'NOTE');
  expect(standing(branch, oil)).toEqual([4000, 50_000]);
});

test('a draft that makes no sense is refused', async () => {
  const { database } = store;
  const change = { toId: shop, note: 'x'.repeat(301) };
  let lines: [string, number][] = [];
  const tracked = addGoods(store, { name: 'Aki' });
  const become = (type: string) => updateWhere(database, 'locations', { active: true, type }, 'id = ?', [branch]);
  updateWhere(database, 'locations', { active: false }, 'id = ?', [branch]);
  await expectRefusals(store, () => create(lines, change), [
    ['INVALID', 'Lokasi asal dan tujuan harus berbeda', () => Object.assign(change, { toId: 'gone' })],
    ['NOT_FOUND', 'Lokasi tidak ditemukan', () => Object.assign(change, { toId: branch })],
    ['INVALID', 'Lokasi "Cabang" tidak aktif', () => become('WAREHOUSE')],
    ['INVALID', 'Di "Cabang" tidak ada HP yang bisa menerima barang. Kirim ke cabang lain.', () => become('STORE')],
    ['VALIDATION', 'Maksimal 300 karakter', () => Object.assign(change, { note: `${'x'.repeat(300)} ` })],
    ['VALIDATION', 'Tambahkan minimal satu barang', () => (lines = [[plugs, 0]])],
    ['VALIDATION', 'Jumlah harus lebih dari 0', () => (lines = [['gone', 1000]])],
    ['NOT_FOUND', 'Barang tidak ditemukan', () => (lines = [[addService(store, 'Servis', 0), 1000]])],
    ['INVALID', '"Servis" bukan barang yang dilacak stoknya', () => (lines = [[plugs, 500]])],
    [
      'INVALID',
      'Jumlah "Busi" harus bilangan bulat',
      () => {
        database.execute('UPDATE items SET track_lot = 1 WHERE name = ?', ['Aki']);
        lines = [[tracked, 1000]];
      },
    ],
    ['INVALID', '"Aki" dilacak per lot / nomor seri — transfer dari desktop', () => (lines = [[oil, 500]])],
  ]);
  expect(await create(lines, change)).toMatchObject({ number: expect.stringContaining('TRF') });
});

test('goods are neither sent nor received where that is not allowed', async () => {
  const { database, call } = store;
  const { inventory } = call;
  const { id } = await create([
    [plugs, 11_000],
    [oil, 10_500],
  ]);
  database.execute('UPDATE business_profile SET allow_negative_stock = 0');
  syncAs(store, 'H2');
  manageOutlet(database, branch);
  const elsewhere = (action: string, outlet: string) =>
    `${action} dilakukan di perangkat cabang "${outlet}" (sinkronisasi aktif).`;
  await expectRefusals(store, () => inventory.sendStockTransfer(id), [
    ['WRONG_LOCATION', elsewhere('Pengiriman transfer', 'Toko Utama'), () => manageOutlet(database, shop)],
    [
      'INSUFFICIENT_STOCK',
      'Stok di Toko Utama tidak mencukupi (stok minus tidak diizinkan): Busi (stok 10, dikirim 11), Oli (stok 10, dikirim 10.5)',
      () => database.execute('UPDATE business_profile SET allow_negative_stock = 1'),
    ],
  ]);
  await inventory.sendStockTransfer(id);
  expect(standing(shop, plugs)).toEqual([-1000, 20_000]);

  const lines = (await inventory.loadStockTransfer(id))?.lines ?? [];
  const received = new Map([['gone', 1000]]);
  const say = (milli: number) => {
    received.clear();
    received.set(lines[0]?.id as string, milli);
  };
  await expectRefusals(store, () => inventory.receiveStockTransfer(id, received, 'NOTE'), [
    ['WRONG_LOCATION', elsewhere('Penerimaan transfer', 'Cabang'), () => manageOutlet(database, branch)],
    ['NOT_FOUND', 'Baris transfer tidak ditemukan', () => say(-1)],
    ['VALIDATION', 'Jumlah tidak boleh negatif', () => say(12_000)],
    ['INVALID', 'Busi: jumlah diterima melebihi jumlah dikirim', () => say(500)],
    ['INVALID', 'Busi: jumlah diterima harus bilangan bulat', () => say(1000)],
  ]);
  await expectRefusals(store, () => inventory.cancelStockTransfer(id), [
    ['WRONG_LOCATION', elsewhere('Pembatalan transfer yang sudah dikirim', 'Toko Utama'), () => undefined],
  ]);
  await inventory.receiveStockTransfer(id, received, 'NOTE');
  await expect(inventory.receiveStockTransfer(id, received, 'NOTE')).rejects.toThrow(
    /^Transfer .* berstatus diterima$/,
  );
});
