import type { Permission } from './config/roles.ts';
import type { AppDatabase } from './database/database.ts';
import type { SqlPart } from './database/sql-part.ts';
import { AppError } from './errors.ts';
import { readTexts } from './json.ts';
import { currentLocationId } from './location.ts';
import { hasMultipleStores, listLocations } from './outlets.ts';
import type { RequestContext } from './request-context.ts';
import type { AppServices } from './services.ts';
import { loadUserSession, type UserSession } from './session.ts';

/** The gate of nearly every operation: one of these rights opens it. Owners have them all. */
export function requirePermission(context: RequestContext, ...permissions: readonly Permission[]): void {
  if (!permissions.some((permission) => hasPermission(context, permission))) {
    throw new AppError('FORBIDDEN', 'Anda tidak memiliki akses untuk tindakan ini');
  }
}

export const hasPermission = (context: RequestContext, permission: Permission): boolean =>
  sessionHasPermission(context.session, permission);

export const sessionHasPermission = (session: UserSession, permission: Permission): boolean =>
  session.permissions.includes(permission);

/** Somebody who works on vehicles and takes no money. */
export const isMechanic = (session: UserSession): boolean =>
  sessionHasPermission(session, 'services.operate') && !sessionHasPermission(session, 'sales.checkout');

/** Who is credited with work that this user notes or begins; null for those who only write it down for others. */
export const ownWorkOf = (session: UserSession): string | null => (isMechanic(session) ? session.userId : null);

/** The context in which background jobs work for the owner; null before there is one. */
export function ownerRequestContext(services: AppServices): RequestContext | null {
  const { database } = services;
  const owner = database.selectOne<{ id: string }>(
    "SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id WHERE r.system_role = 'OWNER' AND u.active = 1 ORDER BY u.created_at LIMIT 1",
  );
  return owner && { database, session: loadUserSession(database, owner.id), services };
}

/** The outlets that a user is assigned to; null means all of them, also future ones. */
export function allowedLocationIds(database: AppDatabase, userId: string): string[] | null {
  const row = database.selectOne<{ json: string | null; sys: string | null }>(
    'SELECT u.location_ids_json AS json, r.system_role AS sys FROM users u JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [userId],
  );
  return row === null || row.sys === 'OWNER' ? null : assignedLocationIds(row.json);
}

/** The outlets that a user's record names; naming none means all. */
export function assignedLocationIds(locationIdsJson: string | null): string[] | null {
  const ids = readTexts(locationIdsJson);
  return ids.length > 0 ? ids : null;
}

/** The same, but also null for who is assigned to every outlet there is now: that person sees the whole store. */
export function liveAllowedLocationIds(database: AppDatabase, userId: string): string[] | null {
  const allowed = allowedLocationIds(database, userId);
  return allowed && listLocations(database).every(({ id }) => allowed.includes(id)) ? null : allowed;
}

/** Which outlets one query may read: one, some, or all of them when null. */
export type LocationScope = string | readonly string[] | null;

export function locationScopeFor(database: AppDatabase, userId: string, requested: string | null): LocationScope {
  const allowed = allowedLocationIds(database, userId);
  if (allowed === null || (requested !== null && allowed.includes(requested))) return requested;
  if (requested !== null) {
    throw new AppError(
      'LOCATION_NOT_ALLOWED',
      'Anda tidak ditugaskan di cabang ini. Hubungi pemilik untuk mengatur cabang penempatan.',
    );
  }
  return allowed.length === 1 ? (allowed[0] as string) : allowed;
}

/**
 * The scope of a list that the user can narrow to one outlet: null asks for that of this device, "ALL" for all that the
 * user may see. A store with a single outlet has nothing to narrow.
 */
export function branchScopeFor({ database, session }: RequestContext, branch: string | null): LocationScope {
  if (branch !== null && branch !== 'ALL') return locationScopeFor(database, session.userId, branch);
  if (!hasMultipleStores(database)) return null;
  return branch === null ? currentLocationId(database) : locationScopeFor(database, session.userId, null);
}

/** The condition that keeps a query within the scope; null when everything may be read. */
export function locationFilterSql(column: string, scope: LocationScope): SqlPart | null {
  if (scope === null) return null;
  if (typeof scope === 'string') return { sql: `${column} = ?`, params: [scope] };
  if (scope.length === 0) return { sql: '0', params: [] };
  return { sql: `${column} IN (${scope.map(() => '?').join(',')})`, params: [...scope] };
}

/**
 * What to put after FROM in a query on sales, to be called "sales" there. A query that finds its sales by something else
 * than their time, such as returns, begins with that and goes on with CROSS JOIN: SQLite would rather begin with all
 * sales that an outlet ever made.
 */
export function scopedSalesSource(context: RequestContext, requested: string | null): SqlPart {
  const scope = locationScopeFor(context.database, context.session.userId, requested);
  const filter = locationFilterSql('location_id', scope);
  if (!filter) return { sql: 'sales', params: [] };
  return { sql: `(SELECT rowid AS rowid, * FROM sales WHERE ${filter.sql})`, params: filter.params };
}
