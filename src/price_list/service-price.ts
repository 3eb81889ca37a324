import { runsAtOutlet } from '../catalog/pricing/promotions.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { groupBy } from '../core/group-by.ts';
import { readTexts } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';

/** What a service costs at one outlet. */
export interface ServiceLinePrice {
  /** The outlet offers it. */
  available: boolean;
  price: number;
  /** For who wants it sooner. */
  expressPrice: number | null;
}

export const serviceLinePricing = (database: AppDatabase, variantId: string, locationId: string): ServiceLinePrice =>
  servicePrices(database, [variantId], locationId).get(variantId) ?? fail(notFoundError('Layanan'));

type PricedService = Omit<ServiceLinePrice, 'price' | 'available'> & {
  id: string;
  sellPrice: number;
  outletPrice: number | null;
  available: number;
};

/** The same for many services, by their variants, in two queries. */
export function servicePrices(
  database: AppDatabase,
  variantIds: readonly string[],
  locationId: string,
): Map<string, ServiceLinePrice> {
  const ids = JSON.stringify(variantIds);
  const services = database.selectAll<PricedService>(
    `SELECT v.id, v.sell_price AS sellPrice, p.price AS outletPrice, coalesce(s.available, 1) AS available,
       coalesce(s.express_price, i.express_price) AS expressPrice
     FROM item_variants v JOIN items i ON i.id = v.item_id
       LEFT JOIN location_prices p ON p.variant_id = v.id AND p.location_id = ?1 AND p.deleted_at IS NULL
       LEFT JOIN outlet_services s ON s.id = v.id || ':' || ?1 AND s.deleted_at IS NULL
     WHERE v.id IN (SELECT value FROM json_each(?2))`,
    [locationId, ids],
  );
  const changes = groupBy(
    database.selectAll<Row<'price_changes'>>(
      `SELECT * FROM price_changes WHERE variant_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       ORDER BY starts_at`,
      [ids],
    ),
    ({ variant_id }) => variant_id,
  );
  const now = nowIso();
  return new Map(
    services.map(({ id, sellPrice, outletPrice, available, expressPrice }) => {
      const scheduled = activePriceChange(changes.get(id) ?? [], locationId, now);
      const price = outletPrice ?? scheduled?.price ?? sellPrice;
      return [id, { available: available === 1, price, expressPrice }];
    }),
  );
}

type PriceChange = Pick<Row<'price_changes'>, 'price' | 'starts_at' | 'cancelled_at' | 'location_ids_json'>;

/** The change that began last; of two that began together, the one that names the outlet. */
export function activePriceChange(
  changes: readonly PriceChange[],
  locationId: string,
  now: string,
): PriceChange | null {
  let active: PriceChange | null = null;
  for (const change of changes) {
    const counts =
      change.cancelled_at === null && change.starts_at <= now && runsAtOutlet(change.location_ids_json, locationId);
    if (!counts) continue;
    const isMoreExact = namesOutlets(change) && active !== null && !namesOutlets(active);
    if (!active || change.starts_at > active.starts_at || (change.starts_at === active.starts_at && isMoreExact)) {
      active = change;
    }
  }
  return active;
}

const namesOutlets = ({ location_ids_json }: PriceChange): boolean => readTexts(location_ids_json).length > 0;
