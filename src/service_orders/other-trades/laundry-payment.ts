import * as v from 'valibot';
import { requirePermission } from '../../core/access.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError } from '../../core/errors.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { readSetting, writeSetting } from '../../core/settings.ts';

/** When customers pay for their laundry. */
export const laundryPaymentModes = {
  UPFRONT: {
    label: 'Bayar di awal',
    description:
      'Cucian ditimbang lalu pelanggan langsung membayar lunas (tunai, QRIS, atau transfer). Form order langsung menyiapkan "Lunas sekarang" dan menghitung kembalian.',
  },
  DEPOSIT: {
    label: 'DP (uang muka)',
    description:
      'Pelanggan membayar sebagian dulu saat menitipkan cucian, sisanya dibayar saat mengambil. Form order menampilkan isian DP.',
  },
  AT_PICKUP: {
    label: 'Bayar saat ambil',
    description:
      'Pelanggan membayar semuanya saat mengambil cucian. Form order tidak meminta pembayaran (tetap bisa diisi bila pelanggan ingin bayar).',
  },
} as const;

/** When what was paid beforehand becomes turnover. */
export const laundryRevenueTimes = {
  PICKUP: {
    label: 'Saat cucian diambil',
    description:
      'Uang yang dibayar di awal sudah masuk kas, tetapi baru dihitung sebagai penjualan (omzet) saat cucian diambil. Cara lama, cocok bila cucian sering ditimbang ulang.',
  },
  PAYMENT: {
    label: 'Saat dibayar lunas',
    description:
      'Order yang dibayar lunas di awal langsung tercatat sebagai penjualan hari itu (laporan, tutup hari, komisi). Bila berat atau layanan berubah, selisihnya diselesaikan saat cucian diambil.',
  },
} as const;

export interface LaundryPaymentOption {
  mode: keyof typeof laundryPaymentModes;
  revenueAt: keyof typeof laundryRevenueTimes;
}

const settingKey = 'laundry.payment';
const codesOf = <Code extends string>(labels: Readonly<Record<Code, unknown>>) =>
  v.picklist(Object.keys(labels) as Code[]);
const [mode, revenueAt] = [codesOf(laundryPaymentModes), codesOf(laundryRevenueTimes)];
const storedOption = v.object({ mode: v.fallback(mode, 'DEPOSIT'), revenueAt: v.fallback(revenueAt, 'PICKUP') });

export const laundryPayment = (database: AppDatabase): LaundryPaymentOption =>
  readSetting(database, settingKey, storedOption);

export function setLaundryPayment(context: RequestContext, option: LaundryPaymentOption): LaundryPaymentOption {
  const { database, session } = context;
  requirePermission(context, 'services.manage');
  if (!v.is(v.object({ mode, revenueAt }), option)) throw invalidError('Pilihan pembayaran laundry tidak dikenal');
  return runInTransaction(database, () => {
    const before = laundryPayment(database);
    const after = { mode: option.mode, revenueAt: option.revenueAt };
    writeSetting(database, settingKey, after);
    writeAuditLog(database, session.userId, 'UPDATE', 'settings', { entityId: settingKey, before, after });
    return after;
  });
}

/** Customers of a workshop pay when they fetch their vehicle. */
export const workshopPayment: LaundryPaymentOption = { mode: 'AT_PICKUP', revenueAt: 'PICKUP' };
