import type { WorkshopMode } from '../identity.ts';

/** The module switches that a store may turn on and off. */
export const toggleableModules = ['inventory', 'customers', 'purchasing', 'finance', 'promotions'] as const;

export interface NewUnit {
  name: string;
  code: string;
  fractional: boolean;
}

/** What every new store starts with, whatever its business. */
export const newStore = {
  locationName: 'Toko Utama',
  receiptFooter: 'Terima kasih atas kunjungan Anda',
  units: [
    { name: 'Pcs', code: 'pcs', fractional: false },
    { name: 'Kilogram', code: 'kg', fractional: true },
    { name: 'Gram', code: 'g', fractional: false },
    { name: 'Liter', code: 'l', fractional: true },
    { name: 'Lusin', code: 'lsn', fractional: false },
    { name: 'Box', code: 'box', fractional: false },
    { name: 'Pack', code: 'pak', fractional: false },
  ] satisfies NewUnit[],
  categories: ['Umum'],
  cashAccounts: [
    { name: 'Laci Kasir', type: 'CASH_DRAWER' },
    { name: 'Rekening Bank', type: 'BANK' },
  ],
};

/** What a store gets on top for its kind of business. */
export interface BusinessPreset {
  label: string;
  summary: string;
  modulesOff?: readonly (typeof toggleableModules)[number][];
  suggestedAddons?: readonly { key: string; reason: string }[];
  units: readonly NewUnit[];
  categories: readonly string[];
  allowNegativeStock?: boolean;
  receiptFooter?: string;
  /** Whether the store fetches and brings what its customers leave there. */
  tripService?: 'NONE' | 'DELIVERY' | 'PICKUP' | 'BOTH';
  /** When customers pay for what they leave there. */
  laundryPayment?: 'UPFRONT' | 'DEPOSIT' | 'AT_PICKUP';
}

/** For how many days a workshop's own work is good until its owner says otherwise: on cars for longer. */
export const usualWarrantyDays = { MOTOR: 7, CAR: 14 };

/** What receipts say of it, until its owner writes something else. */
export const warrantyFooter = (mode: WorkshopMode): string =>
  `Garansi servis ${mode === 'BOTH' ? '' : `${usualWarrantyDays[mode]} hari `}untuk keluhan yang sama. Simpan struk ini.`;

export const workshopPreset = {
  label: 'Bengkel',
  summary: 'Servis kendaraan dengan data plat nomor, mekanik, dan penjualan suku cadang.',
  suggestedAddons: [{ key: 'workshop', reason: 'order servis kendaraan, estimasi, dan mekanik' }],
  units: [
    { name: 'Set', code: 'set', fractional: false },
    { name: 'Botol', code: 'btl', fractional: false },
  ],
  categories: ['Oli & pelumas', 'Sparepart motor', 'Sparepart mobil', 'Ban & aki', 'Jasa servis'],
  allowNegativeStock: true,
  receiptFooter: warrantyFooter('MOTOR'),
} satisfies BusinessPreset;
