import type { AppDatabase } from './database/database.ts';
import { ymdText } from './dates.ts';
import { currentLocationIdOrNull } from './location.ts';
import { syncDeviceCode } from './sync-settings.ts';

/** Work orders of every kind count in one series where an outlet has its own code. */
const serviceOrderPrefixes = ['LDR', 'WO', 'WRN', 'SRV', 'CW', 'MT'];

/** What numbers begin with where the outlet has no code, sales aside: their prefix is the store's own. */
export const documentPrefixes: readonly string[] = [
  ...serviceOrderPrefixes,
  'AR',
  'AP',
  'EXP',
  'KMS',
  'RDM',
  'RFD',
  'TRF',
  'GR',
  'SFT',
  'OPN',
];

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
  const series = branchCode === null ? head : `${options.group || counterGroupOf(prefix)}|${head}`;
  const count = nextCounterValue(database, `${series}:${day}`);
  return `${head}-${day.replaceAll('-', '')}-${String(count).padStart(4, '0')}`;
}

const counterGroupOf = (prefix: string): string => (serviceOrderPrefixes.includes(prefix) ? 'SO' : prefix);

function locationCodeForNumbers(database: AppDatabase): string | null {
  const locationId = currentLocationIdOrNull(database);
  if (locationId === null) return null;
  const row = database.selectOne<{ code: string | null }>('SELECT code FROM locations WHERE id = ?', [locationId]);
  return row?.code?.trim().toUpperCase() || null;
}

export function nextCounterValue(database: AppDatabase, key: string): number {
  database.execute('INSERT INTO counters(key, value) VALUES(?, 1) ON CONFLICT(key) DO UPDATE SET value = value + 1', [
    key,
  ]);
  return database.selectOne<{ value: number }>('SELECT value FROM counters WHERE key = ?', [key])?.value as number;
}
