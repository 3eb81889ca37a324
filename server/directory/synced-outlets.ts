import * as v from 'valibot';
import { groupBy } from '../../src/core/group-by.ts';
import type { Row, TableName } from '../../src/core/schema/contract.ts';
import type { OffMapRequest, PublicPrice, PublicProfileAnswer } from '../../src/core/server-api/directory.ts';
import { compareText } from '../../src/core/texts.ts';
import { nowIso } from '../../src/core/time.ts';
import { type PublicVariant, publicPriceList } from '../../src/directory/publishing/public-prices.ts';
import { publicProfileOf } from '../../src/directory/publishing/public-profile.ts';
import { activePriceChange } from '../../src/price_list/service-price.ts';
import type { DeviceContext } from '../context.ts';
import { publicProfile } from '../requests.ts';
import { changeRows } from '../sync/add-rows.ts';
import { publishOutlets } from './public-outlets.ts';

/** Publishes a store by the rows that its devices share. */
export async function publishSyncedOutlets(context: DeviceContext): Promise<PublicProfileAnswer> {
  const [business] = await syncedRows(context, 'business_profile');
  if (!business) return { results: [] };
  const outlets = (await syncedRows(context, 'locations')).filter(isThere).sort(byId);
  const items = (await syncedRows(context, 'items', 'public_price', ['1']))
    .filter((item) => isThere(item) && item.archived === 0)
    .sort((a, b) => (a.public_sort ?? Infinity) - (b.public_sort ?? Infinity) || byId(a, b));
  const changedAt = items.map(({ updated_at }) => updated_at).sort();
  const pricesOf = await readPrices(context, items);
  const store = v.safeParse(publicProfile, publicProfileOf(business, outlets, changedAt.at(-1) ?? '', pricesOf));
  // Devices may have synced anything. What can't be read leaves the directory as it was.
  return store.success ? publishOutlets(context, store.output) : { results: [] };
}

/** Whoever takes an outlet off the map is heard, also on a device that shares nothing any more. */
export async function takeOffMap(context: DeviceContext, { locationIds }: OffMapRequest): Promise<PublicProfileAnswer> {
  const { database, device } = context;
  const outlets = locationIds.map((id) => ({ table: 'locations', id }));
  const off = { public_listed: 0, public_listed_at: null, public_listed_by: null };
  await database.transaction((queries) => changeRows(queries, device.storeId, outlets, off));
  return publishSyncedOutlets(context);
}

const isThere = ({ deleted_at }: { deleted_at: string | null }): boolean => deleted_at === null;
const byId = (a: { id: string }, b: { id: string }): number => compareText(a.id, b.id);

/** A table's rows, or those that have one of the values in a column. Nobody's page needs more than 3 MB of them. */
async function syncedRows<Name extends TableName>(
  { database, device }: DeviceContext,
  table: Name,
  column: (keyof Row<Name> & string) | null = null,
  values: readonly string[] = [],
): Promise<Row<Name>[]> {
  const rows = await database.query<{ data: Row<Name> }>(
    `SELECT data FROM (
       SELECT data, sum(coalesce(bytes, 1000)) OVER (ORDER BY row_id) AS size FROM changes
       WHERE store_id = $1 AND table_name = $2 AND op = 'UPSERT' AND ($3::text IS NULL OR data->>$3 = ANY($4::text[]))
     ) found WHERE size < 3000000`,
    [device.storeId, table, column, values],
  );
  return rows.map(({ data }) => data);
}

/** The prices of each outlet, by the same rules as on the devices. */
async function readPrices(
  context: DeviceContext,
  items: readonly Row<'items'>[],
): Promise<(locationId: string) => PublicPrice[]> {
  const idsOf = (rows: readonly { id: string }[]) => rows.map(({ id }) => id);
  const variants = (await syncedRows(context, 'item_variants', 'item_id', idsOf(items))).filter(isThere).sort(byId);
  const [units, outletPrices, services, changes] = await Promise.all([
    syncedRows(context, 'units'),
    syncedRows(context, 'location_prices', 'variant_id', idsOf(variants)),
    syncedRows(context, 'outlet_services', 'variant_id', idsOf(variants)),
    syncedRows(context, 'price_changes', 'variant_id', idsOf(variants)),
  ]);
  const unitNames = new Map(units.map(({ id, name }) => [id, name]));
  const variantsOf = groupBy(variants, ({ item_id }) => item_id);
  const shown = items.flatMap(({ id: itemId, name: itemName, unit_id }) =>
    (variantsOf.get(itemId) ?? []).map(({ id: variantId, name }): PublicVariant => {
      return { itemId, itemName, unit: unitNames.get(unit_id ?? '') ?? null, variantId, name };
    }),
  );
  const listPrices = new Map(variants.map(({ id, sell_price }) => [id, sell_price]));
  const changesOf = groupBy(changes.filter(isThere), ({ variant_id }) => variant_id);
  const placeOf = (variantId: string, locationId: string) => `${variantId} ${locationId}`;
  const byPlace = <Placed extends { variant_id: string; location_id: string; deleted_at: string | null }>(
    rows: Placed[],
  ) => new Map(rows.filter(isThere).map((row) => [placeOf(row.variant_id, row.location_id), row]));
  const [pricesThere, servicesThere] = [byPlace(outletPrices), byPlace(services)];
  return (locationId) =>
    publicPriceList(shown, (variantId) => {
      const place = placeOf(variantId, locationId);
      if ((servicesThere.get(place)?.available ?? 1) !== 1) return null;
      const change = activePriceChange(changesOf.get(variantId) ?? [], locationId, nowIso());
      return pricesThere.get(place)?.price ?? change?.price ?? listPrices.get(variantId) ?? null;
    });
}
