import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { readJson, wholeNumber } from '../../core/json.ts';
import { type WorkshopSettings, workshopSettings } from '../../store/workshop-settings.ts';
import { catchAllVariantIds } from '../catch-all-variants.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';
import { freeWashValue } from '../other-trades/free-wash.ts';
import { workshopDetails } from '../workshop-details.ts';
import { dearestService } from './dearest-service.ts';

export type StampCard = WorkshopSettings['stampCard'];

/** What a full stamp card takes off an order: its dearest service, within the card's limit. */
export function freeServiceValue(database: AppDatabase, order: ServiceOrder, lines: readonly OrderLine[]): number {
  if (order.kind === 'CARWASH') return freeWashValue(database, order, lines);
  if (order.kind !== 'WORKSHOP' || !workshopDetails(order).freeService) return 0;
  const { stampCard } = workshopSettings(database);
  return dearestService(stampedLines(database, stampCard, lines), serviceOf, stampCard.freeMaxValue);
}

const givenShape = v.object({ freeServiceGiven: wholeNumber });

/** What the card took off a bill that was paid; null where nobody noted it. */
export const freeServiceGiven = ({ details_json }: Pick<ServiceOrder, 'details_json'>): number | null =>
  readJson(details_json, givenShape)?.freeServiceGiven ?? null;

/** A package counts as one service, with its parts. */
const serviceOf = (line: OrderLine): string | null => line.package_variant_id ?? line.variant_id;

/** The lines that earn a stamp: the services that the card names, or all of the catalogue's. */
export function stampedLines(
  database: AppDatabase,
  { itemIds }: Pick<StampCard, 'itemIds'>,
  lines: readonly OrderLine[],
): OrderLine[] {
  const services = database.selectAll<{ id: string; itemId: string }>(
    `SELECT v.id, v.item_id AS itemId FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.id IN (SELECT value FROM json_each(?)) AND i.item_type = 'SERVICE'`,
    [JSON.stringify(lines.map(serviceOf))],
  );
  const catchAlls = catchAllVariantIds(database);
  const counted = new Set(
    services
      .filter(({ id, itemId }) => !catchAlls.has(id) && (itemIds.length === 0 || itemIds.includes(itemId)))
      .map(({ id }) => id),
  );
  return lines.filter((line) => counted.has(serviceOf(line) ?? ''));
}
