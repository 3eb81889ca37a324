import { beforeEach, expect, test } from 'vitest';
import { runInTransaction } from '../core/database/transaction.ts';
import { currentLocationId } from '../core/location.ts';
import { recordStockMovement, type StockMovementRequest } from '../inventory/ledger.ts';
import { addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addProduct, goods } from '../testing/test-products.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
let oil: string;

beforeEach(() => {
  store = openWorkshop();
  oil = String(addProduct(store, goods({ name: 'Oli', costPrice: 333 })).variantIds[0]);
});

const move = (qtyMilli: number, change: Partial<StockMovementRequest> = {}) =>
  recordStockMovement(store.database, {
    variantId: oil,
    locationId: currentLocationId(store.database),
    type: 'ADJUST',
    qtyMilli,
    ...change,
  });

test('the card shows the newest movements of this outlet first, adds them up, and ends with the stock there is', async () => {
  const { userId } = store.context.session;
  const now = '2026-01-05T00:00:00.000Z';
  store.database.execute(
    "INSERT INTO stock_opnames (id, number, location_id, created_at, updated_at) VALUES ('o1', 'OPN-7', ?, ?, ?)",
    [currentLocationId(store.database), now, now],
  );
  move(5000, { at: '2026-01-02T00:00:00.000Z', reason: 'Stok masuk', userId });
  move(-1500, { at: '2026-01-03T00:00:00.000Z', type: 'OPNAME', refType: 'opname', refId: 'o1' });
  move(-500, { at: '2026-01-01T00:00:00.000Z', type: 'SALE', refType: 'sale_void', refId: 'o1' });
  move(9000, { locationId: addOutlet(store, 'Cabang') });
  expect(await store.call.catalog.loadVariantStockCard(oil)).toMatchObject({
    variant: { itemName: 'Oli', onHandMilli: 3000 },
    stockValue: 999,
    totalInMilli: 5000,
    totalOutMilli: 2000,
    movements: [
      { type: 'OPNAME', qtyMilli: -1500, balanceAfterMilli: 3000, refNumber: 'OPN-7', userName: null },
      {
        type: 'ADJUST',
        qtyMilli: 5000,
        balanceAfterMilli: 4500,
        refNumber: null,
        reason: 'Stok masuk',
        userName: 'Ani',
      },
      { type: 'SALE', qtyMilli: -500, balanceAfterMilli: -500, refNumber: null },
    ],
  });
});

test('the movement after the five hundredth shows as well', async () => {
  runInTransaction(store.database, () => {
    for (let count = 1; count <= 501; count++) move(1000);
  });
  const { movements, totalInMilli } = await store.call.catalog.loadVariantStockCard(oil);
  expect(movements).toHaveLength(500);
  expect(movements[0]).toMatchObject({ balanceAfterMilli: 501_000 });
  expect(totalInMilli).toBe(500_000);
});

test('goods that were taken out of sale have no card, and costs are for those who may see them', async () => {
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await store.call.catalog.loadVariantStockCard(oil)).toMatchObject({
    variant: { avgCost: null },
    stockValue: null,
    mayEditProduct: false,
    mayAdjustStock: false,
  });
  store.database.execute('UPDATE items SET archived = 1');
  await expect(store.call.catalog.loadVariantStockCard(oil)).rejects.toMatchObject({
    code: 'NOT_FOUND',
    message: 'Varian tidak ditemukan',
  });
});

test('the card says what lies on the shelf while parts are on vehicles', async () => {
  move(2000);
  const order = addOrder(store, { status: 'IN_PROGRESS' });
  addOrderLine(store, order, { variant_id: oil });
  const card = () => store.call.catalog.loadVariantStockCard(oil);
  expect(await card()).toMatchObject({ shelfMilli: 2000, inWorkMilli: 1000 });
  await store.call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  expect(await card()).toMatchObject({ variant: { onHandMilli: 2000 }, shelfMilli: 1000, inWorkMilli: 0 });
});
