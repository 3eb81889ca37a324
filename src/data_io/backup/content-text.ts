import type { BackupContent } from './check-backup.ts';

/** "Bengkel Maju · 12 order servis · 34 transaksi." */
export const contentText = ({ businessName, orderCount, salesCount }: BackupContent): string =>
  `${businessName ?? '-'} · ${orderCount} order servis · ${salesCount} transaksi.`;
