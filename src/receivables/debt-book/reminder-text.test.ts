import { expect, test } from 'vitest';
import { composeDebtReminder, type DebtReminder } from './reminder-text.ts';
import { findThreatWords } from './threat-words.ts';

const rice = { at: '2026-01-05T03:00:00Z', note: 'Beli beras' };
const fuel = { at: '2026-01-04T03:00:00Z', note: 'BBM 20 liter' };
const reminder: DebtReminder = {
  bookName: 'Bengkel Maju',
  mode: 'USAHA',
  ownerName: 'Ani',
  contactName: 'Tono',
  trackCode: null,
  debts: [rice],
  theyOwe: 1_500_000,
  template: null,
  hasFooter: false,
};
const compose = (change: Partial<DebtReminder>) => composeDebtReminder({ ...reminder, ...change }).text.split('\n');

test.each<[string, Partial<DebtReminder>, string[]]>([
  [
    'a business',
    { debts: [rice, fuel] },
    [
      'Halo Tono, ini pengingat dari Bengkel Maju.',
      'Sisa utang Rp1.500.000 (2 catatan, terakhir 5 Jan).',
      'Rincian bisa ditanyakan langsung ke Bengkel Maju.',
      'Abaikan bila sudah bayar. Terima kasih.',
    ],
  ],
  [
    'a business with a page for its debtors',
    { trackCode: 'Ab12', debts: [fuel], hasFooter: true },
    [
      'Halo Tono, ini pengingat dari Bengkel Maju.',
      'Sisa utang Rp1.500.000 (BBM 20 liter, 4 Jan).',
      'Rincian dan cara bayar: https://kovani.example/utang/c/Ab12',
      'Abaikan bila sudah bayar. Terima kasih.',
      '',
      'Dicatat dengan Kovani Zire Rizur, gratis: kovani.example/utang',
    ],
  ],
  [
    'a person',
    { mode: 'PRIBADI' },
    [
      'Halo Tono, ini Ani. Sekadar mengingatkan sisa Rp1.500.000 (beli beras, 5 Jan).',
      'Rincian bisa ditanyakan langsung ke saya.',
      'Makasih ya.',
    ],
  ],
  [
    'a person who gave no name',
    { mode: 'PRIBADI', ownerName: '', debts: [], trackCode: 'x' },
    [
      'Halo Tono, ini Bengkel Maju. Sekadar mengingatkan sisa Rp1.500.000.',
      'Rincian: https://kovani.example/utang/c/x',
      'Makasih ya.',
    ],
  ],
  [
    'own words in one line, with nothing to tell',
    { template: 'Halo {nama}, sisa {sisa} ({keterangan})', debts: [], theyOwe: 0 },
    ['Halo Tono, sisa Rp0', 'Rincian bisa ditanyakan langsung ke Bengkel Maju.'],
  ],
  [
    'own words in several lines',
    { template: '{buku} untuk {nama}  \n{sisa}({keterangan})\n\nSalam', debts: [{ ...rice, note: null }] },
    ['Bengkel Maju untuk Tono', 'Rincian bisa ditanyakan langsung ke Bengkel Maju.', 'Rp1.500.000(5 Jan)', '', 'Salam'],
  ],
])('a reminder in the words of %s', (_, change, lines) => {
  expect(compose(change)).toEqual(lines);
});

test('threats are found in the own words alone, and only as whole words', () => {
  expect(composeDebtReminder({ ...reminder, template: 'Ada Polisi.' }).threatWords).toEqual(['polisi']);
  expect(composeDebtReminder({ ...reminder, contactName: 'Babi' }).threatWords).toEqual([]);
  expect(findThreatWords('Awas kamu! Jangan malu-maluin, nanti saya sebarkan')).toEqual([
    'sebarkan',
    'malu maluin',
    'awas kamu',
  ]);
});
