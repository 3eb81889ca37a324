/*
 * Holds the fixed facts and Indonesian texts that make this build the workshop app: its name and
 * id, labels for setup, wording for staff roles and the question about the kind of workshop. The
 * version is taken from package.json, so it is changed there. The role texts are partial: CASHIER
 * has a description but no label, so code that looks up a role must be ready for undefined.
 */
import packageJson from '../../package.json' with { type: 'json' };
import type { SystemRole } from './config/roles.ts';

/**
 * The preset is cast to this type because `as const` would otherwise narrow it to "MOTOR" alone.
 * The options are checked with `satisfies`, which refuses an unknown value.
 */
export type WorkshopMode = 'MOTOR' | 'CAR' | 'BOTH';

/** What tells this build from the others of the product family. */
export const appIdentity = {
  app: 'workshop',
  title: 'Kovani Bengkel',
  appId: 'com.kovani.workshop',
  version: packageJson.version,
  seedColor: '#B91C1C',
  tagline: 'Servis, sparepart, dan kasir bengkel dalam satu aplikasi',
  businessType: 'WORKSHOP',
  businessNameLabel: 'Nama bengkel',
  setupSummaryTitle: 'Yang langsung disiapkan untuk bengkel ini',
  printOnIntakeLabel: 'Cetak SPK otomatis saat kendaraan masuk',
  roleLabels: { PETUGAS: 'Mekanik', MANAGER: 'Manajer cabang' } as Partial<Record<SystemRole, string>>,
  roleDescriptions: {
    PETUGAS:
      'Mekanik: lihat pekerjaan, mulai / selesai, catat temuan & saran servis. Tidak memegang uang dan tidak melihat harga.',
    CASHIER:
      'Terima kendaraan, estimasi & harga, tandai persetujuan pelanggan, terima bayar & DP, pelanggan, uang laci & kas.',
    GUDANG: 'Sparepart & stok, stok opname, supplier, terima barang, part pesanan.',
    SUPERVISOR:
      'Semua tugas kasir + batalkan order, diskon tanpa batas, ubah keputusan persetujuan, atur jasa & komisi, laporan.',
    ADMIN: 'Hampir semua, termasuk staf & pengaturan.',
    OWNER: 'Semua akses.',
  } as Partial<Record<SystemRole, string>>,
  modeQuestion: {
    label: 'Jenis bengkel',
    preset: 'MOTOR' as WorkshopMode,
    options: [
      {
        value: 'MOTOR',
        label: 'Bengkel motor',
        description: 'Antrean cepat, estimasi bisa langsung disetujui di tempat',
      },
      {
        value: 'CAR',
        label: 'Bengkel mobil',
        description: 'Estimasi dikirim ke pelanggan untuk disetujui, lift, kendaraan menginap',
      },
      {
        value: 'BOTH',
        label: 'Bengkel motor & mobil',
        description: 'Harga jasa bisa berbeda untuk motor dan mobil',
      },
    ] satisfies { value: WorkshopMode; label: string; description: string }[],
  },
} as const;
