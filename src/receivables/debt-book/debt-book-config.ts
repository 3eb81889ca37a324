import { debtBookPage, debtPages } from '../../core/config/maker-pages.ts';

/** What holds for every debt book, in this app and in the others of the family. */
export const debtBookConfig = {
  linkHost: debtPages,
  limits: { dayHours: 24, weekDays: 7, perWeek: 3, quietFrom: 21, quietTo: 7 },
  quietNight: 'Sekarang sudah malam. Kirim besok pagi?',
  quietMorning: 'Masih terlalu pagi. Kirim nanti pukul 08.00?',
  madeWith: `Dicatat dengan Kovani Zire Rizur, gratis: ${debtBookPage}`,
  /** Receives what debtors say they have transferred. Its id is the same on every device. */
  transferAccount: { id: 'utang-bank', name: 'Transfer/QRIS', type: 'BANK' },
  maxAmount: 999_999_999,
  erasedName: 'Kontak (dihapus)',
} as const;
