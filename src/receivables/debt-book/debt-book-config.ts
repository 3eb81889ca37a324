import { debtBookPage, debtPages } from '../../core/config/maker-pages.ts';
import { quietHours } from '../../core/quiet-hours.ts';

/** What holds for every debt book, in this app and in the others of the family. */
export const debtBookConfig = {
  linkHost: debtPages,
  limits: { dayHours: 24, weekDays: 7, perWeek: 3, ...quietHours },
  quietNight: 'Sekarang sudah malam. Kirim besok pagi?',
  quietMorning: 'Masih terlalu pagi. Kirim nanti pukul 08:00?',
  madeWith: `Dicatat dengan Kovani Zire Rizur, gratis: ${debtBookPage}`,
  /** Receives what debtors say they have transferred. Its id is the same on every device. */
  transferAccount: { id: 'utang-bank', name: 'Transfer/QRIS', type: 'BANK' },
  maxAmount: 999_999_999,
  /** A book that was kept in the debt-book app and goes on here. */
  move: {
    schema: 1,
    /** In this order each row finds those that it names. */
    tables: [
      'customers',
      'suppliers',
      'cash_accounts',
      'utang_books',
      'utang_contacts',
      'receivables',
      'receivable_payments',
      'receivable_notes',
      'payables',
      'payable_payments',
      'account_transactions',
      'customer_reminders',
      'utang_attachments',
    ],
    messages: {
      HASH_BAD: 'Berkas pindahan rusak atau sudah diubah. Buat ulang berkas dari Kovani Zire Rizur.',
      SCHEMA_NEWER: 'Berkas ini dari Kovani Zire Rizur versi lebih baru. Perbarui Kovani POS dulu.',
      NOT_POS: 'Data Kovani Zire Rizur baru bisa dipindah ke Kovani POS.',
    },
  },
} as const;
