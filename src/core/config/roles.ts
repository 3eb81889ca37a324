/** What a role can allow, with the text that the role editor shows. Keys are compared exactly; none includes another. */
export const permissions = {
  'settings.manage': 'Kelola pengaturan usaha',
  'users.manage': 'Kelola staf & peran',
  'audit.view': 'Lihat aktivitas',
  'catalog.view': 'Lihat produk',
  'catalog.manage': 'Kelola produk & harga',
  'inventory.view': 'Lihat stok',
  'inventory.adjust': 'Koreksi stok & stok opname',
  'sales.checkout': 'Melakukan transaksi kasir',
  'sales.discount': 'Memberi diskon manual',
  'sales.discount.unlimited': 'Diskon tanpa batas',
  'sales.view': 'Lihat riwayat transaksi',
  'sales.void': 'Void / refund transaksi',
  'shift.manage': 'Buka/tutup shift & kas',
  'reports.view': 'Lihat laporan',
  'customers.view': 'Lihat pelanggan',
  'customers.manage': 'Kelola pelanggan',
  'customers.contact': 'Lihat kontak pelanggan (no. HP & alamat)',
  'customers.sensitive': 'Lihat catatan kesehatan, foto & ekspor data pelanggan',
  'purchasing.view': 'Lihat pembelian & supplier',
  'purchasing.manage': 'Kelola pembelian & supplier',
  'finance.view': 'Lihat keuangan',
  'finance.manage': 'Kelola kas, pengeluaran, piutang & utang',
  'backup.manage': 'Backup & restore',
  'fnb.operate': 'F&B: buka meja, catat & kirim pesanan',
  'fnb.manage': 'F&B: kelola meja & modifier',
  'fnb.serve': 'F&B: mode pelayan (catat pesanan, kirim ke dapur, tandai disajikan, minta tagihan)',
  'kitchen.view': 'Layar dapur / bar',
  'services.operate': 'Order servis: terima & ubah',
  'services.manage': 'Order servis: batalkan & atur',
  'appointments.manage': 'Janji temu (salon)',
  'commissions.manage': 'Komisi staf: aturan & pembayaran',
  'production.manage': 'Produksi, lot/serial & waste',
  'crm.manage': 'Loyalitas, pengingat, kampanye & pengiriman',
  'sync.manage': 'Sinkronisasi perangkat',
  'accounting.view': 'Lihat akuntansi (jurnal, buku besar, laporan keuangan)',
  'accounting.manage': 'Kelola akuntansi (COA, jurnal manual, tutup buku)',
  'branches.manage': 'Kelola cabang & transfer stok',
  'integrations.manage': 'Kelola integrasi (pembayaran, WhatsApp, ekspor)',
  'payments.verify': 'Verifikasi pembayaran transfer/QRIS',
  'hr.manage': 'Karyawan: jadwal, absensi & penggajian',
  'targets.manage': 'Atur target penjualan',
  'giftcards.manage': 'Kelola gift card / voucher bernilai',
  'loyalty.void': 'Batalkan penukaran hadiah poin (poin & stok kembali)',
} as const;

export type Permission = keyof typeof permissions;

export const allPermissions = Object.keys(permissions) as Permission[];

/** What only other apps of the family ask for, with whom roles are shared. */
const ofOtherApps: readonly Permission[] = [
  'accounting.manage',
  'accounting.view',
  'appointments.manage',
  'crm.manage',
  'customers.sensitive',
  'fnb.manage',
  'fnb.operate',
  'fnb.serve',
  'giftcards.manage',
  'hr.manage',
  'integrations.manage',
  'kitchen.view',
  'loyalty.void',
  'production.manage',
  'targets.manage',
];

/** What a role can be given here. What it has besides stays with it. */
export const offeredPermissions = allPermissions.filter((key) => !ofOtherApps.includes(key));

export const isPermission = (key: string): key is Permission => Object.hasOwn(permissions, key);

/** What goods cost, and what is earned with them, is for those who deal with purchases. */
export const costsRight: Permission = 'purchasing.view';

/** Some screens show what two rights let people see: on its own, the first of these leads to few of them or none. */
export const neededBeside: Partial<Record<Permission, Permission>> = {
  'catalog.manage': 'catalog.view',
  'inventory.view': 'catalog.view',
  'inventory.adjust': 'inventory.view',
  'sales.checkout': 'catalog.view',
  'reports.view': 'services.operate',
  'customers.manage': 'customers.view',
  'purchasing.manage': 'purchasing.view',
  'finance.manage': 'finance.view',
};

const supervisorPermissions: Permission[] = [
  'catalog.view',
  'inventory.view',
  'inventory.adjust',
  'sales.checkout',
  'sales.discount',
  'sales.discount.unlimited',
  'sales.view',
  'sales.void',
  'shift.manage',
  'reports.view',
  'customers.view',
  'customers.manage',
  'customers.contact',
  'customers.sensitive',
  'purchasing.view',
  'finance.view',
  'fnb.operate',
  'fnb.manage',
  'fnb.serve',
  'kitchen.view',
  'services.operate',
  'services.manage',
  'appointments.manage',
  'commissions.manage',
  'production.manage',
  'crm.manage',
  'accounting.view',
  'payments.verify',
];

export type SystemRole = 'OWNER' | 'ADMIN' | 'SUPERVISOR' | 'MANAGER' | 'CASHIER' | 'GUDANG' | 'PELAYAN' | 'PETUGAS';

interface RolePreset {
  label: string;
  permissions: readonly Permission[];
}

/** The roles that every store starts with, in the order in which role lists show them. */
export const rolePresets: Readonly<Record<SystemRole, RolePreset>> = {
  OWNER: { label: 'Pemilik', permissions: allPermissions },
  ADMIN: { label: 'Admin', permissions: allPermissions.filter((key) => key !== 'backup.manage') },
  SUPERVISOR: { label: 'Supervisor', permissions: supervisorPermissions },
  MANAGER: { label: 'Manajer outlet', permissions: [...supervisorPermissions, 'users.manage', 'audit.view'] },
  CASHIER: {
    label: 'Kasir',
    permissions: [
      'catalog.view',
      'inventory.view',
      'sales.checkout',
      'sales.discount',
      'sales.view',
      'shift.manage',
      'customers.view',
      'customers.manage',
      'customers.contact',
      'fnb.operate',
      'fnb.serve',
      'kitchen.view',
      'services.operate',
      'appointments.manage',
    ],
  },
  GUDANG: {
    label: 'Gudang',
    permissions: [
      'catalog.view',
      'inventory.view',
      'inventory.adjust',
      'purchasing.view',
      'purchasing.manage',
      'production.manage',
      'customers.view',
    ],
  },
  PELAYAN: { label: 'Pelayan', permissions: ['fnb.serve'] },
  PETUGAS: { label: 'Petugas', permissions: ['services.operate'] },
};

/** Roles that later versions added have the same id on every device, so that they merge. */
export const fixedRoleIds: Partial<Record<SystemRole, string>> = { MANAGER: 'role-manager', PETUGAS: 'role-petugas' };

export interface StaffPosition {
  code: string;
  label: string;
  /** Rank in the store; the owner is 0. */
  tier: number;
}

export const staffPositions: readonly StaffPosition[] = [
  { code: 'OWNER', label: 'pemilik', tier: 0 },
  { code: 'ADMIN', label: 'admin', tier: 1 },
  { code: 'MANAGER', label: 'manajer', tier: 2 },
  { code: 'SUPERVISOR', label: 'supervisor', tier: 3 },
  { code: 'CASHIER', label: 'kasir', tier: 4 },
  { code: 'GUDANG', label: 'gudang', tier: 5 },
  { code: 'PELAYAN', label: 'pelayan', tier: 6 },
  { code: 'PETUGAS', label: 'petugas', tier: 6 },
  { code: 'COURIER', label: 'kurir', tier: 7 },
  { code: 'STAFF', label: 'staf', tier: 8 },
];
