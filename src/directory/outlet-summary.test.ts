/*
 * Pins down the short texts about an outlet: its hours today, whether it is open now, its name and
 * its place. The tests for hours hand over stored JSON with a fixed moment, or set the clock where
 * the function takes none. Most cases sit right at a limit, such as the minute of closing, a night
 * that runs past midnight or a name of blanks.
 */
import { expect, test, vi } from 'vitest';
import {
  hoursSummary,
  openingHoursToday,
  openingNowText,
  placeSummary,
  publicDisplayName,
  regionSummaryText,
} from './outlet-summary.ts';

const day = (open: string, close: string, closed = false) => ({ open, close, closed });

// 5 January 2026 is a Monday.
test.each([
  ['a day', { mon: day('08:00', '17:00') }, '2026-01-05T07:59', false, 'Jam buka 08:00–17:00'],
  ['a day', { mon: day('08:00', '17:00') }, '2026-01-05T08:00', true, 'Jam buka 08:00–17:00'],
  ['a day', { mon: day('08:00', '17:00') }, '2026-01-05T17:00', false, 'Jam buka 08:00–17:00'],
  ['a night', { mon: day('18:00', '02:00') }, '2026-01-05T23:00', true, 'Jam buka 18:00–02:00'],
  [
    'the night before',
    { sun: day('18:00', '02:00'), mon: day('08:00', '17:00', true) },
    '2026-01-05T01:30',
    true,
    'Hari ini libur',
  ],
  ['the night before', { sun: day('18:00', '02:00') }, '2026-01-05T02:00', false, 'Hari ini libur'],
  ['a whole day', { mon: day('00:00', '00:00') }, '2026-01-05T00:00', true, 'Jam buka 00:00–00:00'],
])('open for %s: %j at %s', (_, hours, now, isOpen, text) => {
  // The opening minute counts as open and the closing minute doesn't: 08:00 is open, 17:00 is
  // closed. At 01:30 on Monday the outlet is open by Sunday's hours of 18:00–02:00, while the text
  // speaks of Monday itself, so the two may seem to disagree.
  expect(openingHoursToday(JSON.stringify(hours), new Date(now))).toEqual({ text, isOpen });
});

// After Monday's closing the next opening is named by its day: 'besok' if Tuesday has hours,
// 'Senin' if only the next Monday does. Hours from 00:00 to 00:00 last the whole day, so no end is
// named.
test.each([
  [{ mon: day('08:00', '17:00') }, '2026-01-05T07:59', 'Tutup, buka hari ini 08:00'],
  [{ mon: day('08:00', '17:00') }, '2026-01-05T08:00', 'Buka sekarang, sampai 17:00'],
  [{ mon: day('08:00', '17:00') }, '2026-01-05T17:00', 'Tutup, buka Senin 08:00'],
  [{ mon: day('18:00', '02:00'), tue: day('09:00', '17:00') }, '2026-01-06T01:59', 'Buka sekarang, sampai 02:00'],
  [{ mon: day('08:00', '17:00'), tue: day('09:00', '17:00') }, '2026-01-05T18:00', 'Tutup, buka besok 09:00'],
  [{ mon: day('00:00', '00:00') }, '2026-01-05T12:00', 'Buka sekarang'],
  [{ mon: day('08:00', '17:00', true) }, '2026-01-05T12:00', 'Tutup'],
])('with %j a customer reads at %s: %s', (hours, now, text) => {
  expect(openingNowText(JSON.stringify(hours), new Date(now))).toBe(text);
});

test('from the day after a closing on the hours count again, also before seven in the morning', () => {
  // `hoursSummary` is given no moment, so the clock itself is set. 06:30 at +07:00 is still 23:30
  // on 5 January in UTC, so a day taken from UTC would keep the closing of the 5th going.
  vi.setSystemTime('2026-01-06T06:30:00+07:00');
  const hours = JSON.stringify({ tue: day('08:00', '17:00') });
  // The last day of the closing is still closed, and it goes before the usual hours.
  expect(hoursSummary({ tempClosedUntil: '2026-01-06' }, hours)).toBe('Tutup sementara s/d 2026-01-06');
  expect(hoursSummary({ tempClosedUntil: '2026-01-05' }, hours)).toBe('Jam buka 08:00–17:00');
  expect(hoursSummary({ tempClosedUntil: null }, null)).toBe('Jam buka: atur di Pengaturan → Cabang');
});

// Hours need two digits, so '8:00' makes the day unusable instead of being read as 08:00.
test.each([null, '', '{}', '{"mon":null}', '{"mon":{"open":"8:00","close":"17:00"}}'])('%s are no hours', (hours) => {
  expect(openingHoursToday(hours)).toBeNull();
});

test('an outlet is called and found by what is known of it', () => {
  const names = { outletName: 'Cabang Utara', businessName: 'Bengkel Jaya', severalOutlets: true };
  // A name of blanks counts as none. The outlet's own name is added because the business has
  // several.
  expect(publicDisplayName(names, { name: ' ' })).toBe('Bengkel Jaya · Cabang Utara');
  expect(publicDisplayName({ ...names, severalOutlets: false }, { name: null })).toBe('Bengkel Jaya');
  expect(publicDisplayName(names, { name: ' Jaya Motor ' })).toBe('Jaya Motor');
  const place = (name: string) => ({ id: null, code: '32', name });
  // The city has no name, so it is passed over without leaving a stray comma.
  const chosen = { subarea: null, area: place('Sukasari'), city: place(''), region: place('Jawa Barat') };
  expect(regionSummaryText(chosen)).toBe('Sukasari, Jawa Barat');
  const home = { ...chosen, address: 'Jl. Merdeka 1', hideExact: false };
  expect(placeSummary(home)).toBe('Jl. Merdeka 1 · Sukasari, Jawa Barat');
  // Hiding the exact place takes the street out of the text and says so.
  expect(placeSummary({ ...home, hideExact: true })).toBe('Sukasari, Jawa Barat · alamat persis disembunyikan');
  const nowhere = { subarea: null, area: null, city: null, region: null };
  // Without any region the hint stands alone, with neither the street nor the note about hiding.
  expect(placeSummary({ ...home, ...nowhere, hideExact: true })).toBe('Wilayah belum dipilih');
});
