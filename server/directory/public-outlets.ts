import type { Row } from '../../src/core/schema/contract.ts';
import type {
  PublicOutlet,
  PublicProfileAnswer,
  PublicProfileRequest,
  PublishedOutlet,
} from '../../src/core/server-api/directory.ts';
import { daysAgo, nowIso } from '../../src/core/time.ts';
import { type MapProfile, mapProfileFromRow } from '../../src/directory/map-profile.ts';
import { publicDisplayName } from '../../src/directory/outlet-summary.ts';
import { foldDiacritics } from '../../src/directory/regions/fold-text.ts';
import { validateMapProfile } from '../../src/directory/validate-profile.ts';
import { hashOf } from '../access/tokens.ts';
import type { DeviceContext } from '../context.ts';
import type { Database } from '../database/database.ts';
import { Refusal } from '../refusal.ts';
import { hasSyncingDevice, silentDays } from '../sync/devices.ts';

type ListedOutlet = Extract<PublicOutlet, { listed: true }>;

/** What an outlet's page is made of. */
export interface OutletPage {
  title: string;
  profile: MapProfile;
  address: string | null;
  phone: string | null;
  openingHoursJson: string | null;
  prices: ListedOutlet['prices'];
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
  const pages: { key: string; page: OutletPage }[] = [];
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
      openingHoursJson: row.opening_hours_json ?? JSON.stringify(store.business.openingHours ?? null),
      prices: outlet.prices,
    };
    const key = hashOf(`${device.storeId}/${locationId}`).slice(0, 12);
    pages.push({ key, page });
    const citySlug = slugOf(profile.city?.name ?? '');
    return { locationId, state: 'LISTED', citySlug, slug: `${slugOf(page.title)}-${key}`, warnings: [] };
  });
  await database.transaction(async ({ query }) => {
    await query('DELETE FROM public_outlets WHERE store_id = $1', [device.storeId]);
    for (const { key, page } of pages) {
      await query('INSERT INTO public_outlets (key, store_id, page, heard_at) VALUES ($1, $2, $3, $4)', [
        ...[key, device.storeId, page, nowIso()],
      ]);
    }
  });
  return { results };
}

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
  const [found] = await database.query<{ page: OutletPage }>(
    'SELECT page FROM public_outlets WHERE key = $1 AND heard_at > $2',
    [slug.split('-').at(-1), daysAgo(silentDays)],
  );
  return found?.page ?? null;
}
