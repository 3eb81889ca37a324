/** The module switches that a store may turn on and off. */
export const toggleableModules = ['inventory', 'customers', 'purchasing', 'finance', 'promotions'] as const;

/** What every new store starts with, whatever its business. */
export const newStore = {
  locationName: 'Toko Utama',
  units: [
    { name: 'Pcs', code: 'pcs', fractional: false },
    { name: 'Kilogram', code: 'kg', fractional: true },
    { name: 'Gram', code: 'g', fractional: false },
    { name: 'Liter', code: 'l', fractional: true },
    { name: 'Lusin', code: 'lsn', fractional: false },
    { name: 'Box', code: 'box', fractional: false },
    { name: 'Pack', code: 'pak', fractional: false },
  ],
  categories: ['Umum'],
  cashAccounts: [
    { name: 'Laci Kasir', type: 'CASH_DRAWER' },
    { name: 'Rekening Bank', type: 'BANK' },
  ],
};

/** What a workshop gets on top. */
export const workshopPreset = {
  units: [
    { name: 'Set', code: 'set', fractional: false },
    { name: 'Botol', code: 'btl', fractional: false },
  ],
  categories: ['Oli & pelumas', 'Sparepart motor', 'Sparepart mobil', 'Ban & aki', 'Jasa servis'],
  allowNegativeStock: true,
  receiptFooter: 'Garansi servis 7 hari untuk keluhan yang sama. Simpan struk ini.',
};
