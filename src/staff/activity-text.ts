import { formatDayMonthTime } from '../core/dates.ts';
import type { ActivityEntry } from './activity-log.ts';

const actionLabels: Readonly<Record<string, string>> = {
  LOGIN: 'Masuk',
  LOGOUT: 'Keluar',
  LOCK: 'Kunci layar',
  UNLOCK: 'Buka kunci',
  CREATE: 'Tambah',
  UPDATE: 'Ubah',
  UPDATE_RESET_PIN: 'Ubah & ganti PIN',
  DELETE: 'Hapus',
  CANCEL: 'Batal',
  VOID: 'Void',
  REFUND: 'Retur',
  APPROVE: 'Setujui',
  REJECT: 'Tolak',
  ACTIVATE: 'Aktifkan',
  DEACTIVATE: 'Nonaktifkan',
  OPEN: 'Buka shift',
  CLOSE: 'Tutup shift',
  ADJUST: 'Koreksi',
  PRICE_CHANGE: 'Ubah harga',
  CHANGE_PIN: 'Ganti PIN sendiri',
  PIN_LOCKED: 'PIN terkunci',
  TOPUP: 'Top up saldo',
  PAY: 'Bayar',
  ARCHIVE: 'Arsipkan',
  RESTORE: 'Pulihkan',
  MANAGE_OUTLET: 'Kelola outlet',
};

const entityLabels: Readonly<Record<string, string>> = {
  users: 'Staf',
  roles: 'Peran',
  locations: 'Outlet',
  sales: 'Transaksi',
  refunds: 'Retur',
  shifts: 'Shift',
  service_orders: 'Order',
  customers: 'Pelanggan',
  items: 'Barang / layanan',
  item_variants: 'Harga',
  expenses: 'Pengeluaran',
  settings: 'Pengaturan',
  approval_requests: 'Persetujuan',
  customer_credits: 'Saldo pelanggan',
  laundry_packages: 'Paket',
  storefronts: 'Halaman toko',
  auth: 'Masuk / keluar',
};

/** "Void · Transaksi"; what has no label yet is shown as it is stored. */
export const activityTitle = ({ action, entity }: ActivityEntry): string =>
  `${actionLabels[action] ?? action} · ${entityLabels[entity] ?? entity}`;

/** "5 Jan 09:07 · Budi · Toko Utama · H2 · salah harga" */
export const activityDetails = ({ at, userName, locationName, deviceCode, note }: ActivityEntry): string =>
  [formatDayMonthTime(at), userName ?? 'Sistem', locationName, deviceCode, note].filter(Boolean).join(' · ');

const sensitiveActions = [
  'VOID',
  'REFUND',
  'CANCEL',
  'DELETE',
  'UPDATE_RESET_PIN',
  'DEACTIVATE',
  'ARCHIVE',
  'PRICE_CHANGE',
  'APPROVE',
  'REJECT',
  'PIN_LOCKED',
];

/** What an owner should look at twice: money given back, things removed, prices and rights changed. */
export const isSensitiveActivity = ({ action, entity }: Pick<ActivityEntry, 'action' | 'entity'>): boolean =>
  sensitiveActions.includes(action) ||
  entity === 'roles' ||
  (entity === 'users' && action !== 'LOGIN' && action !== 'LOGOUT');
