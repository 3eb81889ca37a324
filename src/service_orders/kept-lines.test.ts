import { expect, test } from 'vitest';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { type TestSale, takeBack } from '../testing/test-sales.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';
import { keptLines } from './kept-lines.ts';
import { serviceOrderLines } from './order-records.ts';

test('of what came back whole nothing remains, and it can’t be claimed', async () => {
  const store = openWorkshop();
  const { call, database } = store;
  const bulb = addGoods(store, { name: 'Lampu', sellPrice: 10_000, initialStockMilli: 9000 });
  const vehicleId = addVehicle(store, {});
  const order = addOrder(store, { status: 'READY', details: { vehicleId } });
  const lines = [
    { variant_id: bulb, description: 'Lampu kiri' },
    { variant_id: bulb, description: 'Lampu kanan' },
    { description: 'Las', qty_milli: 2000 },
    { description: 'Cat' },
  ].map((line) => addOrderLine(store, order, { unit_price: 10_000, ...line }));
  const { sale } = await call.serviceOrders.pickUpOrder(order, pickup(50_000));
  const items = database.selectAll<{ id: string }>('SELECT id FROM sale_items ORDER BY rowid');
  // One of two bulbs, half of the welding, and the paint.
  await takeBack(store, { ...sale, itemIds: items.map(({ id }) => id) } as TestSale, { 1: 1000, 2: 1000, 3: 1000 });

  const kept = keptLines(database, serviceOrderLines(database, order));
  expect(kept.map(({ description }) => description)).toEqual(['Lampu kiri', 'Las']);
  const claim = { vehicleId, lineIds: [String(lines[3])], problem: 'Kusam', odometer: null };
  await expect(call.workshop.createWarrantyClaim(claim)).rejects.toThrow('Cat: Sudah diretur');
});
