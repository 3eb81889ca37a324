/*
 * Writes changes of an outlet's public profile to the audit log under one action, and rounds the
 * points that go into it. auditProfileChange stores what it is given, so callers pass points
 * through roughPoint first.
 */
import { writeAuditLog } from '../core/audit.ts';
import { roundPointE6 } from '../core/places/geo-point.ts';
import type { RequestContext } from '../core/request-context.ts';

interface ProfileChange {
  before?: object;
  after: object;
  note?: string;
}

export function auditProfileChange(
  { database, session }: RequestContext,
  locationId: string,
  { before, after, note }: ProfileChange,
): void {
  writeAuditLog(database, session.userId, 'LOCATION_PUBLIC_PROFILE', 'locations', {
    entityId: locationId,
    before,
    after,
    note,
  });
}

interface StoredPoint {
  /**
   * Null stays null when rounded. Three decimals turn -6914744 into -6915000.
   */
  latitudeE6: number | null;
  longitudeE6: number | null;
}

/** Many may read the activity log: it tells the neighbourhood, not the door. */
export const roughPoint = <Point extends StoredPoint>(point: Point): Point => ({
  ...point,
  latitudeE6: point.latitudeE6 && roundPointE6(point.latitudeE6, 3),
  longitudeE6: point.longitudeE6 && roundPointE6(point.longitudeE6, 3),
});
