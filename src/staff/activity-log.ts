import { allowedLocationIds, locationFilterSql, type SqlPart } from '../core/access.ts';
import type { LocationRecord } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isoUtc } from '../core/time.ts';
import { accessibleOutlets } from './outlet-access.ts';

export interface ActivityFilter {
  /** Today alone is 1. */
  days: 1 | 7 | 30;
  /** Null for everybody. */
  userId: string | null;
  /** Null for all outlets. */
  locationId: string | null;
  loginsOnly: boolean;
}

export interface ActivityEntry {
  id: string;
  at: string;
  action: string;
  entity: string;
  note: string | null;
  deviceCode: string | null;
  /** Null when the app itself acted. */
  userName: string | null;
  locationName: string | null;
}

interface ActivityLog {
  entries: ActivityEntry[];
  staff: { id: string; name: string }[];
  outlets: LocationRecord[];
}

const mostEntries = 300;

/** Who did what, newest first, with what the screen offers to filter by. */
export function loadActivityLog(context: RequestContext, filter: ActivityFilter): ActivityLog {
  const now = new Date();
  const from = new Date(now.getFullYear(), now.getMonth(), now.getDate() - (filter.days - 1));
  // Another device's clock may run a little ahead.
  const to = new Date(now.getTime() + 60_000);
  return {
    entries: listActivity(context, isoUtc(from), isoUtc(to), filter),
    staff: context.database.selectAll('SELECT id, name FROM users WHERE deleted_at IS NULL ORDER BY name'),
    outlets: accessibleOutlets(context),
  };
}

function listActivity(
  context: RequestContext,
  from: string,
  to: string,
  { userId, locationId, loginsOnly }: ActivityFilter,
): ActivityEntry[] {
  const { database, session } = context;
  const conditions: (SqlPart | null)[] = [
    { sql: 'a.at >= ? AND a.at <= ?', params: [from, to] },
    locationFilterSql('a.location_id', allowedLocationIds(database, session.userId)),
    userId === null ? null : { sql: 'a.user_id = ?', params: [userId] },
    locationFilterSql('a.location_id', locationId),
    loginsOnly ? { sql: "a.action IN ('LOGIN', 'LOGOUT', 'LOCK', 'UNLOCK')", params: [] } : null,
  ];
  const wanted = conditions.filter((condition) => condition !== null);
  return database.selectAll<ActivityEntry>(
    `SELECT a.id, a.at, a.action, a.entity, a.note, a.device_code AS deviceCode, u.name AS userName, l.name AS locationName
    FROM audit_logs a LEFT JOIN users u ON u.id = a.user_id LEFT JOIN locations l ON l.id = a.location_id
    WHERE ${wanted.map(({ sql }) => sql).join(' AND ')} ORDER BY a.at DESC, a.rowid DESC LIMIT ?`,
    [...wanted.flatMap(({ params }) => params), mostEntries],
  );
}
