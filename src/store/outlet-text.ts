import { type DayKey, ymdText } from '../core/dates.ts';
import { isIndonesia, joinWithAnd } from '../core/formats.ts';
import { readTexts } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';
import type { OutletRow } from './outlet-list.ts';

/** What kind of outlet it is, in a word or two each: "Cabang utama", "HP ini" */
export const outletLabels = ({ type, is_default, isDevice, active }: OutletRow): string[] =>
  [
    type === 'WAREHOUSE' && 'Gudang',
    is_default === 1 && 'Cabang utama',
    isDevice && 'HP ini',
    active !== 1 && 'Nonaktif',
  ].filter((label) => label !== false);

/** What else is worth knowing of it, a line each. */
export function outletFacts(outlet: OutletRow): string[] {
  const isStore = outlet.type === 'STORE';
  return [
    outlet.address,
    outlet.manager_user_id && `PJ: ${outlet.managerName ?? '-'}`,
    isStore && (outlet.pickup_enabled === 1 ? 'Terima jemput dari web' : 'Tidak menerima jemput'),
    isStore && publicMapStatusText(outlet),
  ].filter((fact) => typeof fact === 'string' && fact !== '') as string[];
}

type PlaceOnMap = Pick<
  Row<'locations'>,
  | 'public_group'
  | 'public_types_json'
  | 'country_code'
  | 'region_id'
  | 'region_code'
  | 'city_id'
  | 'city_code'
  | 'area_id'
  | 'area_code'
  | 'latitude_e6'
>;

type Listing = PlaceOnMap & Pick<Row<'locations'>, 'type' | 'public_listed' | 'temp_closed_until'>;

/** Whether customers find the outlet on the public map, or what it still takes. */
export function publicMapStatusText(outlet: Listing): string {
  if (outlet.type === 'WAREHOUSE') return 'Gudang tidak tampil di peta';
  if (outlet.public_listed === 1) {
    return isClosedForNow(outlet.temp_closed_until) ? 'Tampil di peta · tutup sementara' : 'Tampil di peta Kovani';
  }
  const missing = missingForMap(outlet);
  return missing.length === 0 ? 'Belum tampil di peta' : `Belum tampil · belum ada ${joinWithAnd(missing)}`;
}

/** What the owner hasn't told of an outlet that customers look for on a map: "kategori", "wilayah", "titik lokasi". */
export function missingForMap(outlet: PlaceOnMap): string[] {
  const isKnown = (level: 'region' | 'city' | 'area') => Boolean(outlet[`${level}_id`] || outlet[`${level}_code`]);
  const hasCategory = Boolean(outlet.public_group) && readTexts(outlet.public_types_json).length > 0;
  const hasRegion = isKnown('region') && isKnown('city') && (isKnown('area') || !isIndonesia(outlet.country_code));
  return [!hasCategory && 'kategori', !hasRegion && 'wilayah', outlet.latitude_e6 === null && 'titik lokasi'].filter(
    (part) => part !== false,
  );
}

/** Whether an outlet that closes until some day, that day included, is closed today. */
export const isClosedForNow = (lastDay: DayKey | null): lastDay is DayKey =>
  lastDay !== null && lastDay >= ymdText(new Date());
