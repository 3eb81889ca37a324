import { AppError, fail } from '../../core/errors.ts';
import { isIndonesia } from '../../core/formats.ts';
import type { AppServices } from '../../core/services.ts';
import type { ReadRegionFile } from '../../platform/region-file.ts';
import type { RegionRef } from '../map-profile.ts';
import { parseRegionDataset, type RegionDataset, regionLabels, searchRegionsOffline } from './region-dataset.ts';
import type { RegionPick } from './region-pick.ts';
import { listCountries, listSubAreas, searchRegionsOnline } from './region-server.ts';

/** Finds places by the beginning of their name: Indonesian ones on the device, others on the server. */
export async function findRegions(
  { readRegionFile, serverAccess }: AppServices,
  query: string,
  countryCode: string | null,
): Promise<RegionPick[]> {
  return countryCode !== null && !isIndonesia(countryCode)
    ? searchRegionsOnline(serverAccess, query, countryCode)
    : searchRegionsOffline(await loadRegionDataset(readRegionFile), query);
}

/** What Indonesian places are called, by their codes. */
export const nameRegions = async (
  { readRegionFile }: AppServices,
  codes: readonly string[],
): Promise<Record<string, string>> =>
  codes.length === 0 ? {} : regionLabels(await loadRegionDataset(readRegionFile), codes);

/** The countries besides Indonesia, by their codes. */
export const listOtherCountries = async ({ serverAccess }: AppServices): Promise<RegionRef[]> =>
  (await listCountries(serverAccess)).filter(({ code }) => code.length === 2 && code !== 'ID');

export const listVillages = ({ serverAccess }: AppServices, { id, code }: RegionRef): Promise<RegionRef[]> =>
  listSubAreas(serverAccess, id || code);

const loading = new WeakMap<ReadRegionFile, Promise<RegionDataset>>();

/** Few ever need it, so it is loaded at the first search. After a failure the next search tries again. */
function loadRegionDataset(read: ReadRegionFile): Promise<RegionDataset> {
  const current = loading.get(read);
  if (current) return current;
  const dataset = read()
    .catch(() =>
      fail(new AppError('OFFLINE', 'Data wilayah belum ada di HP ini. Sambungkan internet, lalu coba lagi.')),
    )
    .then(parseRegionDataset);
  loading.set(read, dataset);
  dataset.catch(() => loading.delete(read));
  return dataset;
}
