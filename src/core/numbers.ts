import type { AppDatabase } from './database/database.ts';
import { ymdText } from './dates.ts';
import { currentLocationIdOrNull } from './location.ts';
import type { TableName } from './schema/contract.ts';
import { syncDeviceCode } from './sync-settings.ts';

/** Work orders of every kind count in one series where an outlet has its own code. */
const serviceOrderPrefixes = ['LDR', 'WO', 'WRN', 'SRV', 'CW', 'MT'];

/** All other prefixes, and where their documents are; sales begin with the store's own. */
const tableByPrefix: Readonly<Record<string, TableName>> = {
  AR: 'receivables',
  AP: 'payables',
  EXP: 'expenses',
  KMS: 'commission_payouts',
  RDM: 'reward_redemptions',
  RFD: 'refunds',
  TRF: 'stock_transfers',
  GR: 'goods_receipts',
  SFT: 'shifts',
  OPN: 'stock_opnames',
};
const tableByGroup: typeof tableByPrefix = { ...tableByPrefix, INV: 'sales', SO: 'service_orders' };

/** What numbers begin with where the outlet has no code, sales aside. */
export const documentPrefixes: readonly string[] = [...serviceOrderPrefixes, ...Object.keys(tableByPrefix)];

interface NumberOptions {
  /** The document's own time; it decides the day in the number. */
  at?: Date;
  /** The series that the document counts in where an outlet has its own code; by default its prefix tells. */
  group?: string;
}

/**
 * The next number of a business document, such as "CMH-H2-20261019-0007". It belongs into the transaction that
 * writes the document, so that a failure gives the number back.
 */
export function nextDocumentNumber(database: AppDatabase, prefix: string, options: NumberOptions = {}): string {
  const day = ymdText(options.at ?? new Date());
  const branchCode = locationCodeForNumbers(database);
  const head = [branchCode ?? prefix, syncDeviceCode(database)].filter((part) => part !== null).join('-');
  const group = options.group || counterGroupOf(prefix);
  const series = branchCode === null ? head : `${group}|${head}`;
  const table = tableByGroup[group];
  for (;;) {
    const count = nextCounterValue(database, `${series}:${day}`);
    const number = `${head}-${day.replaceAll('-', '')}-${String(count).padStart(4, '0')}`;
    // After a backup was restored, or the sync was switched off, the counter stands behind the documents.
    if (!table || !database.selectOne(`SELECT 1 FROM ${table} WHERE number = ?`, [number])) return number;
  }
}

const counterGroupOf = (prefix: string): string => (serviceOrderPrefixes.includes(prefix) ? 'SO' : prefix);

function locationCodeForNumbers(database: AppDatabase): string | null {
  const locationId = currentLocationIdOrNull(database);
  if (locationId === null) return null;
  const row = database.selectOne<{ code: string | null }>('SELECT code FROM locations WHERE id = ?', [locationId]);
  return row?.code?.trim().toUpperCase() || null;
}

/** The numbers up to this one are given. */
export const raiseCounter = (database: AppDatabase, key: string, value: number): void =>
  database.execute(
    'INSERT INTO counters(key, value) VALUES(?, ?) ON CONFLICT(key) DO UPDATE SET value = max(value, excluded.value)',
    [key, value],
  );

export function nextCounterValue(database: AppDatabase, key: string): number {
  database.execute('INSERT INTO counters(key, value) VALUES(?, 1) ON CONFLICT(key) DO UPDATE SET value = value + 1', [
    key,
  ]);
  return database.selectOne<{ value: number }>('SELECT value FROM counters WHERE key = ?', [key])?.value as number;
}
