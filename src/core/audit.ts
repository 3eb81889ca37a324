import type { ActivityAction, ActivityEntity } from './activity-labels.ts';
import type { AppDatabase } from './database/database.ts';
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
  database.execute(
    'INSERT INTO audit_logs ("id", "at", "user_id", "action", "entity", "entity_id", "before_json", "after_json", "note", "location_id", "device_code") VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT(id) DO NOTHING',
    [
      id ?? uuidV7(),
      at ?? nowIso(),
      userId,
      action,
      entity,
      entityId,
      snapshot(before),
      snapshot(after),
      note,
      currentLocationIdOrNull(database),
      syncDeviceCode(database),
    ],
  );
}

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
