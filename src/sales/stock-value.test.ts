import { expect, test } from 'vitest';
import { postStockAdjustment } from '../catalog/stock-adjustment.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import { recordStockMovement } from '../inventory/ledger.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { voidSale } from './void-sale.ts';

/** Goods at an outlet: how much there is, and what one unit cost on average. */
interface Standing {
  outlet: string;
  variantId: string;
  milli: number;
  cost: number;
}

interface SoldHere extends TestSale {
  leftMilli: number;
  /** What its goods had cost when they were sold. */
  costs: ReadonlyMap<string, number>;
}

test.each([1, 2, 3])('what stock is worth at an outlet is what went in less what went out (%i)', async (seed) => {
  const store = openWorkshop();
  const { database, context } = store;
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => values[random(values.length)] as Value;
  const outlets = [currentLocationId(database), addOutlet(store, 'Cabang')];
  const litre = { unitId: unitId(store, 'l'), sellPrice: 90_000 };
  const goods = ['Oli', 'Aditif'].map((name) => addGoods(store, { ...litre, name, costPrice: 15_000 }));
  const components = goods.map((componentVariantId, index) => ({ componentVariantId, qtyMilli: 333 + 500 * index }));
  const kit = addGoods(store, { ...litre, itemType: 'COMPOSITE', components });

  const standings = () =>
    database.selectAll<Standing>(
      `SELECT location_id AS outlet, variant_id AS variantId, on_hand_milli AS milli, avg_cost AS cost
       FROM stock_levels ORDER BY rowid`,
    );
  const costsAt = (outlet: string) =>
    new Map(standings().flatMap((there) => (there.outlet === outlet ? [[there.variantId, there.cost]] : [])));

  /** Does something with goods at an outlet that are worth so much a unit, and compares the stock with it. */
  async function move(outlet: string, costs: ReadonlyMap<string, number>, action: () => unknown): Promise<void> {
    const before = standings();
    manageOutlet(database, outlet);
    await action();
    for (const [index, after] of standings().entries()) {
      const { milli, cost } = before[index] as Standing;
      const movedMilli = after.milli - milli;
      if (after.outlet !== outlet) expect(after).toEqual(before[index]);
      const worth = milli * cost + movedMilli * (costs.get(after.variantId) as number);
      // Averages are whole rupiah, and the parts of one return may come in twice.
      const rounding = movedMilli > 0 ? after.milli : 0;
      expect(Math.abs(after.milli * after.cost - worth)).toBeLessThanOrEqual(rounding);
    }
  }

  const receive = (outlet: string, variantId: string, unitCost: number) =>
    move(outlet, new Map([...costsAt(outlet), [variantId, unitCost]]), () =>
      recordStockMovement(database, {
        variantId,
        locationId: outlet,
        type: 'PURCHASE_RECEIPT',
        qtyMilli: 1 + random(20_000),
        unitCost,
      }),
    );

  let sales: SoldHere[] = [];
  async function sellSome(outlet: string): Promise<SoldHere | null> {
    const here = standings().filter((there) => there.outlet === outlet);
    const most = Math.min(...here.map(({ milli }) => milli));
    if (most < 2) return null;
    const costs = costsAt(outlet);
    const soldMilli = 1 + random(Math.floor(most / 2));
    let sold: SoldHere | undefined;
    await move(outlet, costs, async () => {
      const sale = await sell(store, [
        [kit, soldMilli],
        [pick(goods), soldMilli],
      ]);
      sold = { ...sale, costs, leftMilli: soldMilli };
    });
    return sold as SoldHere;
  }

  // A first movement makes the standing that the later ones are compared with.
  for (const outlet of outlets) {
    for (const variantId of goods) {
      const movement = { variantId, locationId: outlet, type: 'INITIAL', qtyMilli: 10_000 } as const;
      recordStockMovement(database, { ...movement, unitCost: 10_000 + random(10_000) });
    }
  }
  for (let step = 0; step < 200; step++) {
    const outlet = pick(outlets);
    const dice = random(6);
    const returnable = sales.filter(({ leftMilli }) => leftMilli > 0);
    if (dice === 0) {
      await receive(outlet, pick(goods), random(30_000));
    } else if (dice === 1) {
      const correction = { type: 'ADJUST', unitCost: null, reason: 'Hitung ulang' } as const;
      const qtyMilli = pick([-1, 500]);
      await move(outlet, costsAt(outlet), () =>
        postStockAdjustment(context, { ...correction, variantId: pick(goods), qtyMilli }),
      );
    } else if (dice === 2 && returnable.length > 0) {
      const sale = pick(returnable);
      const qtyMilli = 1 + random(sale.leftMilli);
      // They lie where they are taken back, at what they cost where they were sold.
      await move(outlet, sale.costs, () => takeBack(store, sale, { 0: qtyMilli, 1: qtyMilli }));
      sale.leftMilli -= qtyMilli;
    } else if (dice === 3) {
      const before = standings();
      const sale = await sellSome(outlet);
      if (sale) voidSale(context, sale.saleId, 'Salah input');
      expect(standings()).toEqual(before);
    } else {
      const sale = await sellSome(outlet);
      if (sale) sales = [...sales, sale];
    }
  }
  expect(sales.length).toBeGreaterThan(20);
});
