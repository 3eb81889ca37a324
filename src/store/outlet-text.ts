import { type DayKey, ymdText } from '../core/dates.ts';
import { isIndonesia, joinWithAnd } from '../core/formats.ts';
import type { Row } from '../core/schema/contract.ts';
import type { OutletRow } from './outlet-list.ts';

/** What stands below an outlet's name: "Cabang utama · HP ini · … · Jl. Merdeka 1" */
export function outletDetails(outlet: OutletRow): string {
  const isStore = outlet.type === 'STORE';
  const parts = [
    outlet.type === 'WAREHOUSE' && 'Gudang',
    outlet.is_default === 1 && 'Cabang utama',
    outlet.isDevice && 'HP ini',
    outlet.active !== 1 && 'Nonaktif',
    isStore && (outlet.pickup_enabled === 1 ? 'Terima jemput dari web' : 'Tidak menerima jemput'),
    isStore && publicMapStatusText(outlet),
    outlet.manager_user_id && `PJ: ${outlet.managerName ?? '-'}`,
    outlet.address,
  ];
  return parts.filter(Boolean).join(' · ');
}

type MapProfile = Pick<
  Row<'locations'>,
  | 'type'
  | 'public_listed'
  | 'temp_closed_until'
  | 'public_group'
  | 'country_code'
  | 'region_id'
  | 'city_id'
  | 'area_id'
  | 'latitude_e6'
>;

/** Whether customers find the outlet on the public map, or what it still takes. */
export function publicMapStatusText(outlet: MapProfile): string {
  if (outlet.type === 'WAREHOUSE') return 'Gudang tidak tampil di peta';
  if (outlet.public_listed === 1) {
    return isClosedForNow(outlet.temp_closed_until) ? 'Tampil di peta · tutup sementara' : 'Tampil di peta Kovani';
  }
  const hasRegion =
    outlet.region_id !== null &&
    outlet.city_id !== null &&
    (outlet.area_id !== null || !isIndonesia(outlet.country_code));
  const missing = [
    outlet.public_group === null && 'kategori',
    !hasRegion && 'wilayah',
    outlet.latitude_e6 === null && 'titik lokasi',
  ].filter((part) => part !== false);
  return missing.length === 0 ? 'Belum tampil di peta' : `Belum tampil · belum ada ${joinWithAnd(missing)}`;
}

/** Whether an outlet that closes until some day, that day included, is closed today. */
export const isClosedForNow = (lastDay: DayKey | null): lastDay is DayKey =>
  lastDay !== null && lastDay >= ymdText(new Date());
