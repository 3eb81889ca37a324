import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable, quoted } from '../../core/database/rows.ts';
import type { Steps } from '../../core/long-work.ts';
import { readMeta } from '../../core/settings.ts';
import { listOwners, type Owner } from '../../staff/forgotten-pin.ts';

/** How the other apps of the family are called, by what their databases say of themselves. */
const productNames: Readonly<Record<string, string>> = {
  laundry: 'Kovani Laundry',
  resto: 'Kovani Resto',
  pos: 'Kovani POS',
  carwash: 'Kovani Cuci Kendaraan',
  workshop: 'Kovani Bengkel',
  care: 'Kovani Care & Wellness',
  pet: 'Kovani Pet',
  jastip: 'Kovani Jastip',
  catering: 'Kovani Katering',
  kos: 'Kovani Kos',
};

/** What each app calls an order; the others have none. */
const orderTables: Readonly<Record<string, string>> = {
  laundry: 'service_orders',
  carwash: 'service_orders',
  workshop: 'service_orders',
  resto: 'fnb_orders',
  care: 'appointments',
  pet: 'appointments',
  jastip: 'po_orders',
  catering: 'po_orders',
  kos: 'kos_leases',
};

/** What a backup or a store holds, so that its owner recognises it. */
export interface BackupContent {
  businessName: string | null;
  orderCount: number;
  salesCount: number;
  owners: Owner[];
}

export interface BackupCheckResult extends BackupContent {
  ok: boolean;
  /** Why it can't be used; null when it can. */
  message: string | null;
  /** What SQLite says of it. */
  details?: string;
}

const refused = (message: string, details?: string): BackupCheckResult => ({
  ok: false,
  message,
  details,
  businessName: null,
  orderCount: 0,
  salesCount: 0,
  owners: [],
});

/** For any file that can't be read, or not to its end. */
export const damagedText = 'file ini rusak atau tidak lengkap. Pilih file backup lain';

/** The quick one doesn't look whether each row is in each index. */
type IntegrityCheck = 'quick_check' | 'integrity_check';

/** Whether a file is a whole backup that this version of the app can go on with. */
export function* checkBackupFile(
  backup: AppDatabase,
  check: IntegrityCheck = 'integrity_check',
): Steps<BackupCheckResult> {
  try {
    // Table by table: a large store takes seconds, and sales pass in between.
    const tables = backup.selectAll<{ name: string }>("SELECT name FROM sqlite_schema WHERE type = 'table'");
    for (const [done, { name }] of tables.entries()) {
      const damage = findDamage(backup, name, check);
      if (damage !== null) return refused(damagedText, damage);
      yield { done, total: tables.length, text: 'Memeriksa backup' };
    }
    return checkContent(backup);
  } catch (error) {
    if (!(error instanceof Error && 'resultCode' in error)) throw error;
    return refused(damagedText, error.message);
  }
}

/** Indexes hold nothing of their own: where one may be wrong, those of its table are made anew. */
function findDamage(backup: AppDatabase, table: string, check: IntegrityCheck): string | null {
  const look = () => {
    const [answer] = Object.values(backup.selectOne(`PRAGMA ${check}(${quoted(table)})`) ?? {});
    return answer === 'ok' ? null : String(answer);
  };
  if (look() === null) return null;
  backup.execute(`REINDEX ${quoted(table)}`);
  return look();
}

function checkContent(backup: AppDatabase): BackupCheckResult {
  const { app, marker } = backup.contract;
  const product = productNames[app] ?? app;
  const contract = hasTable(backup, 'mobile_meta') ? readMeta(backup, 'contract') : null;
  if (contract === null) return refused(`bukan backup aplikasi ${product}`);
  // Databases from before the key existed were all laundries.
  const madeBy = readMeta(backup, 'app') ?? 'laundry';
  if (madeBy !== app) return refused(`ini backup aplikasi ${productNames[madeBy] ?? madeBy}, bukan ${product}`);
  if (contract > marker) return refused('backup dari versi aplikasi yang lebih baru — perbarui aplikasi dulu');
  return { ok: true, message: null, ...contentOf(backup) };
}

export function contentOf(store: AppDatabase): BackupContent {
  const profile = store.selectOne<{ name: string | null }>('SELECT name FROM business_profile LIMIT 1');
  const orders = orderTables[store.contract.app];
  return {
    businessName: profile?.name ?? null,
    orderCount: orders && hasTable(store, orders) ? countOf(store, orders) : 0,
    salesCount: countOf(store, 'sales'),
    owners: listOwners(store),
  };
}

const countOf = (store: AppDatabase, table: string): number =>
  store.selectOne<{ n: number }>(`SELECT count(*) AS n FROM ${table}`)?.n ?? 0;
