import type { Row } from '../../src/core/schema/contract.ts';
import type {
  PublicPrice,
  PublicProfileAnswer,
  PublicProfileRequest,
  PublishedOutlet,
} from '../../src/core/server-api/directory.ts';
import { daysAgo, nowIso } from '../../src/core/time.ts';
import { type MapProfile, mapProfileFromRow } from '../../src/directory/map-profile.ts';
import { publicDisplayName } from '../../src/directory/outlet-summary.ts';
import { foldDiacritics } from '../../src/directory/regions/fold-text.ts';
import { validateMapProfile } from '../../src/directory/validate-profile.ts';
import { parseOpeningHours } from '../../src/store/opening-hours.ts';
import { hashOf } from '../access/tokens.ts';
import type { DeviceContext } from '../context.ts';
import type { Database } from '../database/database.ts';
import { Refusal } from '../refusal.ts';
import { writeCounted } from '../room.ts';
import { hasSyncingDevice, silentDays } from '../sync/devices.ts';

/** What an outlet's page is made of, and nothing else: each visit reads all of it. */
export interface OutletPage {
  title: string;
  profile: MapProfile;
  address: string | null;
  phone: string | null;
  openingHoursJson: string | null;
  /** Of the variants only the first: the page says no more than that there are some. */
  prices: Omit<PublicPrice, 'itemId'>[];
}

/**
 * Publishes a store by what one device says. While others share the store, their rows say it: this one was left out of that,
 * and may not have heard that an outlet was taken off.
 */
export async function publishUnsynced(
  context: DeviceContext,
  store: PublicProfileRequest,
): Promise<PublicProfileAnswer> {
  const { database, device } = context;
  if (await hasSyncingDevice(database, device.storeId, device.id)) {
    throw new Refusal(409, 'USE_SYNC', 'Toko ini tampil menurut HP lain. Aktifkan sinkronisasi di HP ini.');
  }
  return publishOutlets(context, store);
}

/** Puts the store's listed outlets into the directory, each with its page, and takes out all others. */
export async function publishOutlets(
  { database, device }: DeviceContext,
  store: PublicProfileRequest,
): Promise<PublicProfileAnswer> {
  const outlets = store.outlets.filter((outlet) => outlet.listed);
  const severalOutlets = store.business.severalOutlets ?? outlets.length > 1;
  const usualHours = readHours(JSON.stringify(store.business.openingHours) ?? null);
  const pages = new Map<string, OutletPage>();
  const results = outlets.map((outlet): PublishedOutlet => {
    const { locationId } = outlet;
    // Devices send the columns as they have them.
    const row = outlet.profile as unknown as Row<'locations'>;
    const profile = mapProfileFromRow(row);
    const [problem] = validateMapProfile(profile, row.type);
    if (problem) return { locationId, state: 'HIDDEN', stateReason: problem.message, warnings: [] };
    const outletName = row.name || 'Toko';
    const names = { outletName, businessName: store.business.name || outletName, severalOutlets };
    const page: OutletPage = {
      title: publicDisplayName(names, profile),
      profile,
      address: row.address,
      phone: row.phone,
      openingHoursJson: readHours(row.opening_hours_json ?? usualHours),
      prices: outlet.prices.map(({ name, unit, price, variants }) => {
        return { name, unit, price, variants: variants.slice(0, 1) };
      }),
    };
    const key = hashOf(`${device.storeId}/${locationId}`).slice(0, 12);
    pages.set(key, page);
    const citySlug = slugOf(profile.city?.name ?? '');
    return { locationId, state: 'LISTED', citySlug, slug: `${slugOf(page.title)}-${key}`, warnings: [] };
  });
  // One by one, as others wait for each statement.
  for (const [key, page] of pages) {
    await writeCounted(
      database,
      `INSERT INTO public_outlets (store_id, key, page, heard_at) VALUES ($1, $2, $3, $4)
       ON CONFLICT (key) DO UPDATE SET page = excluded.page, heard_at = excluded.heard_at
         WHERE public_outlets.store_id = excluded.store_id
       RETURNING octet_length(page::text)
         - coalesce((SELECT octet_length(page::text) FROM public_outlets known WHERE known.key = $2), 0) AS bytes`,
      [device.storeId, key, page, nowIso()],
    );
  }
  await writeCounted(
    database,
    `DELETE FROM public_outlets WHERE store_id = $1 AND key <> ALL($2::text[])
     RETURNING -octet_length(page::text) AS bytes`,
    [device.storeId, [...pages.keys()]],
  );
  return { results };
}

const readHours = (json: string | null): string => JSON.stringify(parseOpeningHours(json));

/** "Kota Bandung" as "kota-bandung" */
const slugOf = (name: string): string =>
  foldDiacritics(name.toLowerCase())
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'toko';

/**
 * Only the end of an address counts: links stay good when an outlet gets another name. The page of a shop that has fallen
 * silent comes back with its next word.
 */
export async function findOutletPage(database: Database, slug: string): Promise<OutletPage | null> {
  if (slug.includes('\0')) return null;
  const [found] = await database.query<{ page: OutletPage }>(
    'SELECT page FROM public_outlets WHERE key = $1 AND heard_at > $2',
    [slug.split('-').at(-1), daysAgo(silentDays)],
  );
  return found?.page ?? null;
}
