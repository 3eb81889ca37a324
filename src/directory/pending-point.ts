/*
 * Reads the location point that waits in the pending_point columns of an outlet's row, and lets
 * somebody with access to the map profile approve or reject it. loadPendingPoint hands out the
 * point with its sending time, and decidePendingPoint wants that time back as proof of which point
 * was seen. Either decision empties the pending columns and is logged; approval also copies the
 * point into the outlet's own location and marks the public profile as due.
 */
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, fail } from '../core/errors.ts';
import type { GpsPoint } from '../core/places/geo-point.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { staffName } from '../staff/staff-names.ts';
import { findOutletRow, requireOutletRow } from '../store/outlet-row.ts';
import { type MapProfile, mapProfileFromRow } from './map-profile.ts';
import { mapProfileDenial, requireMapProfileAccess } from './map-profile-access.ts';
import { auditProfileChange, roughPoint } from './profile-audit.ts';
import { markPublicProfileDue } from './publishing/push-state.ts';
import { requireValidProfile } from './validate-profile.ts';

/** A point that somebody at the outlet has sent. Nothing uses it before it is approved. */
export interface PendingPoint extends GpsPoint {
  locationId: string;
  outletName: string;
  senderId: string | null;
  /**
   * Falls back to 'Staf' when no name is found for the sender.
   */
  senderName: string;
  /** Empty when it isn't known. */
  sentAt: string;
}

export function pendingPointOf(database: AppDatabase, outlet: Row<'locations'>): PendingPoint | null {
  const { pending_point_lat_e6: latE6, pending_point_lng_e6: lngE6, pending_point_by: senderId } = outlet;
  // Both coordinates must be there for a point to count as waiting. Testing for integers rather
  // than truthiness lets 0, the equator, through.
  if (!isWhole(latE6) || !isWhole(lngE6)) return null;
  return {
    locationId: outlet.id,
    outletName: outlet.name,
    latE6,
    lngE6,
    accuracyM: outlet.pending_point_accuracy_m ?? 0,
    senderId,
    senderName: staffName(database, senderId) ?? 'Staf',
    sentAt: outlet.pending_point_at ?? '',
  };
}

const isWhole = (value: number | null): value is number => Number.isInteger(value);

/** The point that waits for an outlet, for who may decide on it. */
export function loadPendingPoint(context: RequestContext, locationId: string): PendingPoint | null {
  // Answers null for a missing outlet, another type than STORE, an archived one, a user without
  // access or no waiting point. decidePendingPoint throws instead.
  const outlet = findOutletRow(context.database, locationId);
  const isOpenShop = outlet?.type === 'STORE' && outlet.archived_at === null;
  return isOpenShop && mapProfileDenial(context, locationId) === null ? pendingPointOf(context.database, outlet) : null;
}

/** Makes the waiting point the outlet's own, or throws it away. The time tells which point the user has seen. */
export function decidePendingPoint(
  context: RequestContext,
  locationId: string,
  approve: boolean,
  sentAt: string,
): void {
  const { database } = context;
  requireMapProfileAccess(context, locationId);
  runInTransaction(database, () => {
    // The row is read inside the transaction, so the point that is compared, checked and written
    // is the same one.
    const outlet = requireOutletRow(database, locationId, 'Cabang');
    const pending = pendingPointOf(database, outlet) ?? fail(noPointWaits());
    // A point sent at 03:00 and replaced at 03:05 can't be decided with the 03:00 time, so nobody
    // approves coordinates they haven't looked at.
    if (pending.sentAt !== sentAt) {
      throw new AppError('CONFLICT', 'Ada titik lokasi baru yang dikirim. Periksa lagi sebelum memutuskan');
    }
    const before = mapProfileFromRow(outlet);
    const after = approve ? withPoint(before, pending) : before;
    // The point may come from a device that knew less of the outlet.
    if (approve) requireValidProfile(after, outlet.type);
    // False on a rejection, and spreading false adds no columns, so the update then just clears
    // the pending ones.
    const approved = approve && {
      latitude_e6: after.latitudeE6,
      longitude_e6: after.longitudeE6,
      location_source: after.locationSource,
      location_accuracy_m: after.locationAccuracyM,
    };
    // Clearing and approving go into one update, so a point can't become the outlet's own and
    // still be waiting.
    const change = { ...nothingPending, ...approved };
    updateWhere(database, 'locations', change, 'id = ?', [locationId]);
    if (approve) markPublicProfileDue(database);
    // Renamed because roughPoint rounds the fields latitudeE6 and longitudeE6.
    const { latE6: latitudeE6, lngE6: longitudeE6, accuracyM, senderId: by, senderName } = pending;
    auditProfileChange(context, locationId, {
      before: { ...roughPoint(before), pendingPoint: roughPoint({ latitudeE6, longitudeE6, accuracyM, by }) },
      after: { ...roughPoint(after), pendingPoint: null },
      note: `Titik lokasi dari ${senderName} ${approve ? 'disetujui' : 'ditolak'}`,
    });
  });
}

const noPointWaits = () => new AppError('NOT_FOUND', 'Tidak ada titik lokasi yang menunggu persetujuan');

const nothingPending = {
  pending_point_lat_e6: null,
  pending_point_lng_e6: null,
  pending_point_accuracy_m: null,
  pending_point_by: null,
  pending_point_at: null,
};

/**
 * Source and accuracy change along with the coordinates, otherwise they would still describe the
 * old point.
 */
const withPoint = (profile: MapProfile, point: GpsPoint): MapProfile => ({
  ...profile,
  latitudeE6: point.latE6,
  longitudeE6: point.lngE6,
  locationSource: 'GPS',
  locationAccuracyM: point.accuracyM,
});
