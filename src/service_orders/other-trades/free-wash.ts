import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { filledText, listOf, readJson } from '../../core/json.ts';
import { readSetting } from '../../core/settings.ts';
import { type StampProgress, stampProgress } from '../../core/stamp-progress.ts';
import { dearestService } from '../bill/dearest-service.ts';
import { keptLines } from '../kept-lines.ts';
import { linesOfOrders, type OrderLine, ordersOfVehicle, pickedUpOrders, type ServiceOrder } from '../order-records.ts';

const integer = v.pipe(v.number(), v.integer());

const carwashShape = v.object({
  stampEvery: v.fallback(v.pipe(integer, v.minValue(0), v.maxValue(100)), 10),
  freeMaxValue: v.fallback(v.pipe(integer, v.toMinValue(0)), 0),
  stampItemIds: v.fallback(listOf(filledText), []),
});

const carwashStampSettings = (database: AppDatabase) => readSetting(database, 'carwash', carwashShape);

/** What a full stamp card takes off a car wash. */
export function freeWashValue(
  database: AppDatabase,
  order: Pick<ServiceOrder, 'details_json'>,
  lines: readonly OrderLine[],
): number {
  if (!isFreeWash(order)) return 0;
  const { freeMaxValue, stampItemIds } = carwashStampSettings(database);
  return dearestService(washesOf(database, stampItemIds, lines), ({ variant_id }) => variant_id, freeMaxValue);
}

export const isFreeWash = ({ details_json }: Pick<ServiceOrder, 'details_json'>): boolean =>
  readJson(details_json, v.object({ freeWash: v.literal(true) })) !== null;

/** How far a vehicle's card is. One that was never washed here has none, since most workshops wash nothing. */
export function carWashStampProgress(database: AppDatabase, vehicleId: string): StampProgress {
  const washes = pickedUpOrders(ordersOfVehicle(database, vehicleId), 'CARWASH');
  const { stampEvery, stampItemIds } = carwashStampSettings(database);
  const ids = washes.map(({ id }) => id);
  const lines = [...linesOfOrders(database, ids).values()].flat();
  const counted = new Set(washesOf(database, stampItemIds, keptLines(database, lines)).map(({ order_id }) => order_id));
  const visits = washes.map((wash) => ({ counted: counted.has(wash.id), free: isFreeWash(wash) }));
  return stampProgress(visits, washes.length > 0 ? stampEvery : 0);
}

/** Extras such as wax are no wash. */
function washesOf(database: AppDatabase, itemIds: readonly string[], lines: readonly OrderLine[]): OrderLine[] {
  const washes = database.selectAll<{ id: string; itemId: string }>(
    `SELECT v.id, i.id AS itemId FROM item_variants v JOIN items i ON i.id = v.item_id
       LEFT JOIN categories c ON c.id = i.category_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND i.item_type = 'SERVICE' AND coalesce(lower(c.name), '') <> 'tambahan'`,
    [JSON.stringify(lines.map(({ variant_id }) => variant_id))],
  );
  const counted = new Set(
    washes.filter(({ itemId }) => itemIds.length === 0 || itemIds.includes(itemId)).map(({ id }) => id),
  );
  return lines.filter(({ variant_id }) => counted.has(variant_id ?? ''));
}
