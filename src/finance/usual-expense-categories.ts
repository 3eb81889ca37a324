import type { ExpenseCategory } from './expense-categories.ts';

type Categories = readonly (readonly [name: string, description: string])[];

/** By type of business. */
const usualByBusiness: Readonly<Record<string, Categories>> = {
  LAUNDRY: [
    ['Transportasi', 'Bensin, parkir, ongkos kurir atau ojek'],
    ['Gas', 'Isi ulang gas pengering & setrika uap'],
    ['Air', 'Tagihan PDAM atau beli air galon / tangki'],
    ['Listrik', 'Token atau tagihan listrik'],
    ['Plastik & Kemasan', 'Plastik cucian, hanger, label, tali'],
    ['Pewangi & Parfum', 'Pewangi, pelembut, parfum laundry'],
    ['Sabun', 'Deterjen, pemutih, penghilang noda'],
    ['Marketing & Promosi', 'Brosur, spanduk, iklan, diskon promosi'],
    ['Sewa Tempat', 'Sewa ruko / kios bulanan atau tahunan'],
    ['Bonus & Insentif', 'Bonus target, uang lembur, THR karyawan'],
    ['Gaji', 'Gaji karyawan'],
    ['Lainnya', 'Pengeluaran lain di luar kategori di atas'],
  ],
  CARWASH: [
    ['Sabun & Shampo', 'Shampo mobil, sabun, degreaser, cairan cuci mesin'],
    ['Wax & Poles', 'Wax, semir ban, poles, pengkilap dasbor'],
    ['Air', 'Tagihan PDAM atau beli air tangki'],
    ['Listrik', 'Token atau tagihan listrik (pompa, vakum, kompresor)'],
    ['Lap & Perlengkapan', 'Kanebo, lap microfiber, sikat, spons, ember'],
    ['Perawatan Alat', 'Servis jet cleaner, kompresor, vakum, selang'],
    ['Sewa Tempat', 'Sewa lahan / ruko bulanan atau tahunan'],
    ['Bonus & Insentif', 'Bonus target, uang lembur, THR petugas'],
    ['Gaji', 'Gaji petugas & kasir (komisi dicatat sendiri)'],
    ['Marketing & Promosi', 'Spanduk, brosur, iklan, kartu cuci'],
    ['Lainnya', 'Pengeluaran lain di luar kategori di atas'],
  ],
  WORKSHOP: [
    ['Oli Bekas & Limbah', 'Ongkos buang oli bekas, majun, dan limbah bengkel'],
    ['Alat & Perkakas', 'Kunci, obeng, dongkrak, alat ukur, perbaikan alat'],
    ['Majun & Bahan Habis Pakai', 'Majun, cairan pembersih, lem, amplas, kabel ties'],
    ['Listrik', 'Token atau tagihan listrik (kompresor, lampu, mesin)'],
    ['Air', 'Tagihan PDAM atau beli air'],
    ['Sewa Tempat', 'Sewa ruko / kios bulanan atau tahunan'],
    ['Transportasi', 'Bensin, parkir, ongkos beli part ke toko'],
    ['Bonus & Insentif', 'Bonus target, uang lembur, THR mekanik'],
    ['Gaji', 'Gaji mekanik & kasir (komisi dicatat sendiri)'],
    ['Marketing & Promosi', 'Spanduk, brosur, iklan, stiker servis berikutnya'],
    ['Lainnya', 'Pengeluaran lain di luar kategori di atas'],
  ],
};

const plainCategories = [
  'Sewa',
  'Listrik & Air',
  'Internet & Pulsa',
  'Gaji',
  'Transportasi',
  'Bahan Habis Pakai',
  'Perawatan',
  'Lain-lain',
];

/** What stores spend money on until they say so themselves. */
export function usualExpenseCategories(businessType: string | null): ExpenseCategory[] {
  const usual = businessType !== null && Object.hasOwn(usualByBusiness, businessType) && usualByBusiness[businessType];
  return usual
    ? usual.map(([name, description]) => ({ name, description }))
    : plainCategories.map((name) => ({ name, description: null }));
}
