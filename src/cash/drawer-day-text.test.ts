import { expect, test } from 'vitest';
import { drawerDayText, drawerTodayText } from './drawer-day-text.ts';

const summary = {
  openingCash: 100_000,
  cashSales: 200_000,
  receivablePayments: 30_000,
  cashIn: 52_000,
  cashOut: 20_000,
  cashRefunds: 5_000,
};
const counted = { summary, lastCountAt: '2026-01-05T10:00:00.000Z' };

test.each([
  [
    { summary, lastCountAt: null, countDiffIn: 0, countDiffOut: 0, shift: { status: 'OPEN' } },
    ['Sisa kemarin Rp100.000 · masuk Rp282.000 · keluar Rp25.000', 'Tidak dihitung · masih terbuka'],
  ],
  [
    { ...counted, countDiffIn: 2_000, countDiffOut: 0, shift: { status: 'CLOSED' } },
    ['Sisa kemarin Rp100.000 · masuk Rp280.000 · keluar Rp25.000', 'Selisih Rp2.000 · dihitung'],
  ],
  [
    { ...counted, countDiffIn: 2_000, countDiffOut: 2_000, shift: { status: 'CLOSED' } },
    ['Sisa kemarin Rp100.000 · masuk Rp280.000 · keluar Rp23.000', 'Selisih pas · dihitung'],
  ],
  [
    { ...counted, countDiffIn: 0, countDiffOut: 3_000, shift: { status: 'CLOSED' } },
    ['Sisa kemarin Rp100.000 · masuk Rp282.000 · keluar Rp22.000', 'Selisih -Rp3.000 · dihitung'],
  ],
])('a drawer day in two lines (%#)', (day, lines) => {
  expect(drawerDayText(day)).toEqual(lines);
});

test.each([
  [0, 'Hari ini masuk Rp282.000 · keluar Rp25.000'],
  [3, 'Hari ini masuk Rp282.000 dari 3 transaksi · keluar Rp25.000'],
])('today with %i sales', (completedCount, line) => {
  expect(drawerTodayText({ summary: { ...summary, completedCount }, countDiffIn: 0, countDiffOut: 0 })).toBe(line);
});
