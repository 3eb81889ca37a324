import type { ActivityAction, ActivityEntity } from './activity-labels.ts';
import type { AppDatabase } from './database/database.ts';
import { shortDateText, timeText } from './dates.ts';
import { uuidV7 } from './ids.ts';
import { currentLocationIdOrNull } from './location.ts';
import { syncDeviceCode } from './sync-settings.ts';
import { nowIso } from './time.ts';

interface AuditDetails {
  entityId?: string | null;
  before?: unknown;
  after?: unknown;
  note?: string | null;
  /** An id of the caller's own makes a second entry impossible. */
  id?: string;
  at?: string;
}

/**
 * Notes who did what, for the owner to read later. Inside a transaction the entry stands or falls with it.
 * Nobody (null) is the app itself.
 */
export function writeAuditLog(
  database: AppDatabase,
  userId: string | null,
  action: ActivityAction,
  entity: ActivityEntity,
  { entityId = null, before, after, note = null, id, at }: AuditDetails = {},
): void {
  const snapshot = (value: unknown) => {
    if (value === undefined || value === null) return null;
    const isPerson = entity === 'customers' || entity === 'users';
    return JSON.stringify(isPerson ? maskContactFields(value) : value);
  };
  const locationId = currentLocationIdOrNull(database);
  const deviceCode = syncDeviceCode(database);
  const insert = (...entry: (string | null)[]) =>
    database.execute(
      'INSERT INTO audit_logs ("id", "at", "user_id", "action", "entity", "entity_id", "before_json", "after_json", "note", "location_id", "device_code") VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT(id) DO NOTHING',
      [...entry, locationId, deviceCode],
    );
  const lastAt = timeBeforeClockWentBack(database, deviceCode);
  if (lastAt !== null) {
    const now = new Date();
    const clockText = `Jam HP mundur ke ${shortDateText(now)} ${timeText(now)}`;
    insert(uuidV7(), lastAt, userId, 'CLOCK_BACK', 'system', null, null, null, clockText);
  }
  insert(id ?? uuidV7(), at ?? nowIso(), userId, action, entity, entityId, snapshot(before), snapshot(after), note);
}

/**
 * When this device noted its last entry, if its clock has gone back since: what follows is dated where nobody looks any more.
 * Entries of others are few between two of its own, however long the log is.
 */
function timeBeforeClockWentBack(database: AppDatabase, deviceCode: string | null): string | null {
  const last = database.selectOne<{ at: string }>(
    'SELECT at FROM audit_logs WHERE device_code IS ? ORDER BY rowid DESC LIMIT 1',
    [deviceCode],
  );
  return last && Date.parse(last.at) > Date.now() + 60 * 60_000 ? last.at : null;
}

/** Whether another phone of this shop was used in that time, as far as this one has heard. */
export const hasWorkedElsewhere = (database: AppDatabase, since: string, until = '9999'): boolean =>
  database.selectOne('SELECT 1 FROM audit_logs WHERE at > ? AND at <= ? AND device_code <> ? LIMIT 1', [
    since,
    until,
    syncDeviceCode(database) ?? '',
  ]) !== null;

/** Telephone numbers and addresses of people don't belong into a log that many may read. */
function maskContactFields(person: object): object {
  const masked: Record<string, unknown> = { ...person };
  if (typeof masked.phone === 'string') masked.phone = maskMiddle(masked.phone);
  if (typeof masked.email === 'string' && masked.email !== '') masked.email = '•••';
  return masked;
}

/** "081234567890" as "0812•••••890"; short texts are hidden completely. */
export function maskMiddle(text: string): string {
  const trimmed = text.trim();
  if (trimmed.length < 8) return '•'.repeat(trimmed.length);
  return `${trimmed.slice(0, 4)}${'•'.repeat(trimmed.length - 7)}${trimmed.slice(-3)}`;
}
