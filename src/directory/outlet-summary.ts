/*
 * Turns an outlet's stored hours, names, phone, category and address into the short Indonesian
 * texts shown for it. The two functions on opening hours share openingWeek, which parses the JSON
 * and works out which opening, if one, is running at the given moment. They answer null for
 * unknown hours, so the caller picks the wording, as hoursSummary does. The other helpers compute
 * from their arguments and mostly fall back to a fixed phrase when a value is missing.
 */
import { timeText, weekdayNames, weekdayOf, ymdText } from '../core/dates.ts';
import { type OpeningDay, openingDays, parseOpeningHours } from '../store/opening-hours.ts';
import { isClosedForNow } from '../store/outlet-text.ts';
import { categoryLabel } from './categories/categories.ts';
import type { MapProfile } from './map-profile.ts';

interface OpeningHoursToday {
  /** "Jam buka 08:00–17:00" */
  text: string;
  /**
   * Can be true while the text says that today is a day off: an opening of yesterday that runs
   * past midnight still counts.
   */
  isOpen: boolean;
}

/** Null when the hours aren't known. */
export function openingHoursToday(hoursJson: string | null, now = new Date()): OpeningHoursToday | null {
  const week = openingWeek(hoursJson, now);
  if (!week) return null;
  const today = week.openIn(0);
  return {
    text: today ? `Jam buka ${today.open}–${today.close}` : 'Hari ini libur',
    isOpen: week.running !== null,
  };
}

/** "Buka sekarang, sampai 17:00" or "Tutup, buka besok 08:00"; null when the hours aren't known. */
export function openingNowText(hoursJson: string | null, now = new Date()): string | null {
  const week = openingWeek(hoursJson, now);
  if (!week) return null;
  const { running, openIn, time, weekday } = week;
  // Equal times mean a whole day, so there is no closing time to name.
  if (running) return running.open === running.close ? 'Buka sekarang' : `Buka sekarang, sampai ${running.close}`;
  // Today counts as long as its opening time still lies ahead. Day 7 is the same weekday a week
  // on: a shop that opens on Mondays alone and has closed this Monday finds its next opening
  // there.
  const days = [0, 1, 2, 3, 4, 5, 6, 7].filter((ahead) => ahead > 0 || time < (openIn(0)?.open ?? ''));
  const next = days.find((ahead) => openIn(ahead));
  // Days 1 to 7 cover each weekday, so this is reached when the known days are all marked closed.
  if (next === undefined) return 'Tutup';
  // From two days ahead the list has no word and the weekday is named: weekday 5 with next 3 gives
  // index 8 % 7 = 1.
  const day = ['hari ini', 'besok'][next] ?? weekdayNames[(weekday + next) % 7];
  return `Tutup, buka ${day} ${openIn(next)?.open}`;
}

function openingWeek(hoursJson: string | null, now: Date) {
  const hours = parseOpeningHours(hoursJson);
  // A week without a single entry counts as unknown. A week whose entries are marked closed is
  // known.
  if (!hours || !Object.values(hours).some(Boolean)) return null;
  const weekday = weekdayOf(ymdText(now));
  /** The hours of the day that is so many days ahead. */
  const openIn = (ahead: number): OpeningDay | null => {
    // Adding 7 keeps yesterday from going negative: weekday 0 with ahead -1 gives index 6.
    const entry = hours[openingDays[(weekday + ahead + 7) % 7] as (typeof openingDays)[number]];
    return entry && !entry.closed ? entry : null;
  };
  const today = openIn(0);
  const yesterday = openIn(-1);
  const time = timeText(now);
  // Times have two digits each, so their texts compare like the times.
  const isOpenSinceToday = today !== null && time >= today.open && (time < today.close || endsNextDay(today));
  // With 18:00–02:00, at 01:00 the opening of yesterday still runs. One from 00:00 to 00:00 ends
  // at midnight, as no time is below 00:00.
  const isOpenSinceYesterday = yesterday !== null && endsNextDay(yesterday) && time < yesterday.close;
  const running = isOpenSinceToday ? today : isOpenSinceYesterday ? yesterday : null;
  return { weekday, time, openIn, running };
}

/** From 00:00 to 00:00 is a whole day. */
const endsNextDay = ({ open, close }: OpeningDay): boolean => open >= close;

type Places = Pick<MapProfile, 'subarea' | 'area' | 'city' | 'region'>;

/** "Sukasari, Kota Bandung, Jawa Barat" */
export const regionSummaryText = ({ subarea, area, city, region }: Places): string =>
  [subarea, area, city, region].flatMap((place) => place?.name || []).join(', ');

export interface OutletNames {
  outletName: string;
  businessName: string;
  /**
   * When true, the outlet's name follows that of the business, unless the profile has its own
   * name.
   */
  severalOutlets: boolean;
}

/** What customers read above the outlet. */
export const publicDisplayName = (
  { outletName, businessName, severalOutlets }: OutletNames,
  { name }: Pick<MapProfile, 'name'>,
): string => name?.trim() || (severalOutlets ? `${businessName} · ${outletName}` : businessName);

interface Reachable {
  /**
   * An empty text counts as no number, just like null.
   */
  phone: string | null;
}

/** Where customers call an outlet. One without a number of its own has that of the business. */
export const outletPhone = (outlet: Reachable, business: Reachable): string | null => outlet.phone || business.phone;

export const categorySummary = ({ group, types }: Pick<MapProfile, 'group' | 'types'>): string =>
  categoryLabel(types[0] ?? group ?? '') || 'Kategori belum dipilih';

interface OutletPlace extends Places {
  address: string;
  hideExact: boolean;
}

/**
 * With hideExact the address stays out of the text even when no region is there to take its place.
 */
export function placeSummary({ hideExact, address, ...places }: OutletPlace): string {
  const region = regionSummaryText(places);
  if (hideExact) return region ? `${region} · alamat persis disembunyikan` : 'Wilayah belum dipilih';
  return [address.trim(), region].filter(Boolean).join(' · ') || 'Alamat belum diisi';
}

export const hoursSummary = (
  { tempClosedUntil }: Pick<MapProfile, 'tempClosedUntil'>,
  openingHoursJson: string | null,
): string =>
  isClosedForNow(tempClosedUntil)
    ? `Tutup sementara s/d ${tempClosedUntil}`
    : (openingHoursToday(openingHoursJson)?.text ?? 'Jam buka: atur di Pengaturan → Cabang');
