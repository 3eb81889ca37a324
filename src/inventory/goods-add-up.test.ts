import { expect, test, vi } from 'vitest';
import { postStockAdjustment } from '../catalog/stock-adjustment.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { sumOf } from '../core/sum-of.ts';
import { voidSale } from '../sales/void-sale.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { recordStockMovement } from './ledger.ts';

/** Some goods, and what a unit of them cost. */
interface Amount {
  milli: number;
  cost: number;
}

interface Document {
  id: string;
  outlet: string;
}

test.each([1, 2, 3])('between outlets nothing is lost but what was written off (%i)', async (seed) => {
  const store = openWorkshop();
  const { database, context, call } = store;
  const random = seededRandom(seed);
  const outlets = [currentLocationId(database), addOutlet(store, 'Cabang')];
  const litre = { unitId: unitId(store, 'l'), sellPrice: 90_000 };
  const goods = ['Oli', 'Aditif'].map((name) => addGoods(store, { ...litre, name }));

  const stockAt = (outlet: string, variantId: string) =>
    database.selectOne<Amount>(
      'SELECT on_hand_milli AS milli, avg_cost AS cost FROM stock_levels WHERE location_id = ? AND variant_id = ?',
      [outlet, variantId],
    ) as Amount;

  /** Everything that the store has, also on its way, and what that is worth. */
  const allGoods = () =>
    database.selectOne(
      `SELECT total(milli) AS milli, total(milli * cost) AS worth FROM (
         SELECT on_hand_milli AS milli, avg_cost AS cost FROM stock_levels
         UNION ALL
         SELECT i.qty_milli, i.unit_cost FROM stock_transfers t JOIN stock_transfer_items i ON i.transfer_id = t.id
         WHERE t.status = 'SENT')`,
    ) as { milli: number; worth: number };

  /** Does something at an outlet that brings goods to the store or takes them away, and compares. */
  async function step(outlet: string, action: () => Amount[] | Promise<Amount[]>): Promise<void> {
    vi.setSystemTime(Date.now() + 1000);
    const before = allGoods();
    manageOutlet(database, outlet);
    const changes = await action();
    const after = allGoods();
    expect(after.milli - before.milli).toBe(sumOf(changes.map(({ milli }) => milli)));
    // Averages are whole rupiah.
    const worth = before.worth + sumOf(changes.map(({ milli, cost }) => milli * cost));
    expect(Math.abs(after.worth - worth)).toBeLessThanOrEqual(after.milli);
    const wrong = database.selectAll(
      `SELECT * FROM stock_levels l WHERE on_hand_milli < 0 OR on_hand_milli <>
         (SELECT sum(qty_milli) FROM stock_movements WHERE variant_id = l.variant_id AND location_id = l.location_id)`,
    );
    expect(wrong).toEqual([]);
  }

  async function sellSome(outlet: string): Promise<void> {
    const variantId = oneOf(random, goods);
    const { milli, cost } = stockAt(outlet, variantId);
    if (milli < 2) return;
    const soldMilli = 1 + random(milli / 2);
    let saleId = '';
    await step(outlet, async () => {
      ({ saleId } = await sell(store, [[variantId, soldMilli]]));
      return [{ milli: -soldMilli, cost }];
    });
    if (random(3) > 0) return;
    await step(outlet, () => {
      voidSale(context, saleId, 'Salah input');
      return [{ milli: soldMilli, cost }];
    });
  }

  const correct = (outlet: string) =>
    step(outlet, () => {
      const variantId = oneOf(random, goods);
      const qtyMilli = 1 + random(9000);
      const unitCost = random(40_000);
      postStockAdjustment(context, { variantId, qtyMilli, type: 'ADJUST', reason: 'Ketemu di rak', unitCost });
      return [{ milli: qtyMilli, cost: unitCost }];
    });

  const transfers: Document[] = [];
  async function send(outlet: string): Promise<void> {
    const toId = outlets.find((other) => other !== outlet) as string;
    const lines = goods.map((variantId) => ({ variantId, qtyMilli: random(stockAt(outlet, variantId).milli) }));
    const filled = lines.filter(({ qtyMilli }) => qtyMilli > 0);
    if (filled.length === 0) return;
    await step(outlet, async () => {
      const { id } = await call.inventory.createStockTransfer({ toId, lines: filled, note: '' });
      await call.inventory.sendStockTransfer(id);
      transfers.push({ id, outlet });
      return [];
    });
  }

  async function finishTransfer(): Promise<void> {
    const transfer = transfers.splice(random(transfers.length), 1)[0];
    if (!transfer) return;
    if (random(3) === 0) {
      return step(transfer.outlet, async () => {
        expect(await call.inventory.cancelStockTransfer(transfer.id)).toBe(true);
        return [];
      });
    }
    const destination = outlets.find((other) => other !== transfer.outlet) as string;
    await step(destination, async () => {
      const mode = oneOf(random, ['DAMAGE', 'NOTE'] as const);
      const lines = database.selectAll<Amount & { id: string; variantId: string }>(
        'SELECT id, variant_id AS variantId, qty_milli AS milli, unit_cost AS cost FROM stock_transfer_items WHERE transfer_id = ?',
        [transfer.id],
      );
      const received = new Map(lines.map(({ id, milli }) => [id, random(2) === 0 ? milli : random(milli + 1)]));
      await call.inventory.receiveStockTransfer(transfer.id, received, mode);
      return lines.map(({ id, variantId, milli, cost }) => ({
        milli: (received.get(id) as number) - milli,
        cost: mode === 'DAMAGE' ? stockAt(destination, variantId).cost : cost,
      }));
    });
  }

  const counts: Document[] = [];
  const startCount = (outlet: string) =>
    step(outlet, async () => {
      const start = { scope: 'ALL', categoryId: null, variantIds: [], note: '' } as const;
      const { id } = await call.inventory.createStockOpname(start);
      counts.push({ id, outlet });
      return [];
    });

  async function finishCount(): Promise<void> {
    const opname = counts.splice(random(counts.length), 1)[0];
    if (!opname) return;
    await step(opname.outlet, async () => {
      const { lines } = await call.inventory.getStockOpname(opname.id);
      const counted = lines.flatMap(({ id: lineId, name, currentMilli }) =>
        random(3) === 0 ? [] : [{ lineId, name, currentMilli, countedMilli: random(currentMilli + 1000) }],
      );
      if (counted.length === 0) {
        await call.inventory.cancelStockOpname(opname.id);
        return [];
      }
      await call.inventory.saveOpnameCounts(opname.id, counted);
      const costs = new Map(
        ['Oli', 'Aditif'].map((name, index) => [name, stockAt(opname.outlet, goods[index] as string).cost]),
      );
      await call.inventory.postStockOpname(opname.id);
      return counted.map(({ name, countedMilli, currentMilli }) => ({
        milli: countedMilli - currentMilli,
        cost: costs.get(name) as number,
      }));
    });
  }

  for (const locationId of outlets) {
    for (const variantId of goods) {
      const unitCost = 10_000 + random(10_000);
      recordStockMovement(database, { variantId, locationId, type: 'INITIAL', qtyMilli: 10_000, unitCost });
    }
  }
  const actions = [sellSome, sellSome, correct, send, finishTransfer, startCount, finishCount];
  for (let round = 0; round < 300; round++) await oneOf(random, actions)(oneOf(random, outlets));

  const finished = database.selectAll(
    `SELECT status, count(*) AS n FROM (SELECT status FROM stock_transfers UNION ALL SELECT status FROM stock_opnames)
     GROUP BY status HAVING n > 5`,
  );
  expect(finished.map(({ status }) => status)).toEqual(expect.arrayContaining(['CANCELLED', 'POSTED', 'RECEIVED']));
});
