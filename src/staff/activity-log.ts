import { allowedLocationIds, locationFilterSql } from '../core/access.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import type { LocationRecord } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isoUtc } from '../core/time.ts';
import { accessibleOutlets } from './outlet-access.ts';
import { staffToChoose } from './staff-names.ts';

export interface ActivityFilter {
  /** Today alone is 1. */
  days: 1 | 7 | 30;
  /** Null for everybody. */
  userId: string | null;
  /** Null for all outlets. */
  locationId: string | null;
  loginsOnly: boolean;
}

export interface ActivitySearch extends ActivityFilter {
  /** How many entries the screen wants by now. */
  limit: number;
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
  /** The newest first. */
  entries: ActivityEntry[];
  /** How many there are in all. */
  count: number;
  staff: { id: string; name: string }[];
  outlets: LocationRecord[];
}

/** Who did what, with what the screen offers to filter by. */
export function loadActivityLog(context: RequestContext, search: ActivitySearch): ActivityLog {
  const { database } = context;
  const { sql, params } = matchingActivity(context, search);
  return {
    entries: database.selectAll(
      `SELECT a.id, a.at, a.action, a.entity, ${readableNoteSql} AS note, a.device_code AS deviceCode,
         u.name AS userName, l.name AS locationName
       FROM audit_logs a LEFT JOIN users u ON u.id = a.user_id LEFT JOIN locations l ON l.id = a.location_id
       WHERE ${sql} ORDER BY a.at DESC, a.rowid DESC LIMIT ?`,
      [...params, search.limit],
    ),
    ...(database.selectOne(`SELECT count(*) AS count FROM audit_logs a WHERE ${sql}`, params) as { count: number }),
    staff: staffToChoose(database),
    outlets: accessibleOutlets(context),
  };
}

/** Who allowed a discount stands in its note by their id. */
const readableNoteSql =
  'coalesce((SELECT replace(a.note, someone.id, someone.name) FROM users someone WHERE instr(a.note, someone.id) > 0), a.note)';

/** The condition on the entries "a". */
function matchingActivity(
  { database, session }: RequestContext,
  { days, userId, locationId, loginsOnly }: ActivityFilter,
): SqlPart {
  const now = new Date();
  const from = new Date(now.getFullYear(), now.getMonth(), now.getDate() - (days - 1));
  // Another device's clock may run a little ahead.
  const to = new Date(now.getTime() + 60_000);
  return allOf(
    { sql: 'a.at >= ? AND a.at <= ?', params: [isoUtc(from), isoUtc(to)] },
    locationFilterSql('a.location_id', allowedLocationIds(database, session.userId)),
    userId === null ? null : { sql: 'a.user_id = ?', params: [userId] },
    locationFilterSql('a.location_id', locationId),
    loginsOnly ? { sql: "a.action IN ('LOGIN', 'LOGOUT', 'LOCK', 'UNLOCK')", params: [] } : null,
  );
}
