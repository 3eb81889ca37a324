/*
 * Lets staff without the right to edit the map profile send a GPS point for the outlet where their
 * device is installed. loadPointProposal says whether the form applies here and shows a point that
 * still waits; proposePendingPoint checks outlet and point, then stores the point in the pending
 * columns of the outlet's row and logs it. Both share outletObstacle, which returns its error
 * instead of throwing it, so that one can answer null and the other can throw.
 */
import { allowedLocationIds } from '../core/access.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, validationError } from '../core/errors.ts';
import { deviceOutletIdOrNull } from '../core/location.ts';
import type { GpsPoint } from '../core/places/geo-point.ts';
import { gpsAccuracyText } from '../core/places/gps-accuracy.ts';
import { mapPointMessages, placeProblem } from '../core/places/map-point.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { withinOutlets } from '../staff/outlet-access.ts';
import { findOutletRow, requireOutletRow } from '../store/outlet-row.ts';
import { mapProfileDenial, outsideAccess } from './map-profile-access.ts';
import { type PendingPoint, pendingPointOf } from './pending-point.ts';
import { auditProfileChange, roughPoint } from './profile-audit.ts';

export interface PointProposal {
  locationId: string;
  outletName: string;
  /** What was sent before and still waits. */
  pending: PendingPoint | null;
}

/** The outlet for which the signed-in user may send a point from here; null for who may set it without asking. */
export function loadPointProposal(context: RequestContext): PointProposal | null {
  const { database } = context;
  const locationId = deviceOutletIdOrNull(database);
  const outlet = locationId === null ? null : findOutletRow(database, locationId);
  // A denial is wanted here: who has access to the map profile gets null, since they can set the
  // point directly.
  if (!outlet || outletObstacle(context, outlet) || mapProfileDenial(context, outlet.id) === null) return null;
  return { locationId: outlet.id, outletName: outlet.name, pending: pendingPointOf(database, outlet) };
}

/** Sends the point on which somebody stands at the outlet, for the owner to approve. A newer one takes its place. */
export function proposePendingPoint(context: RequestContext, locationId: string, point: GpsPoint): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const outlet = requireOutletRow(database, locationId, 'Cabang');
    // The point is examined once the outlet has no obstacle, so somebody at the wrong outlet isn't
    // told to improve their GPS signal first.
    const obstacle = outletObstacle(context, outlet) ?? pointObstacle(point, outlet.country_code);
    if (obstacle) throw obstacle;
    const accuracyM = Math.round(point.accuracyM);
    const now = nowIso();
    // An outlet has one set of pending columns, so a newer point overwrites the older. Its new
    // time turns a decision that carries the older one into a conflict.
    updateWhere(
      database,
      'locations',
      {
        pending_point_lat_e6: point.latE6,
        pending_point_lng_e6: point.lngE6,
        pending_point_accuracy_m: accuracyM,
        pending_point_by: session.userId,
        pending_point_at: now,
      },
      'id = ?',
      [locationId],
    );
    // Coordinates are rounded for the log, while the row keeps them in full for the decision.
    auditProfileChange(context, locationId, {
      after: { pendingPoint: roughPoint({ latitudeE6: point.latE6, longitudeE6: point.lngE6, accuracyM }) },
      note: 'Titik lokasi dikirim untuk disetujui Pemilik',
    });
  });
}

/** Why no point of the outlet can be sent from here, whatever the point. */
function outletObstacle({ database, session }: RequestContext, outlet: Row<'locations'>): AppError | null {
  // The order of the checks decides which message is shown when several apply: type, archive,
  // device, then the user's own access.
  if (outlet.type === 'WAREHOUSE') return validationError('Titik lokasi hanya untuk cabang toko, bukan gudang');
  if (outlet.archived_at !== null) return validationError('Cabang ini sudah diarsipkan');
  // Compares with the outlet of the device, so managing another outlet from here doesn't allow
  // sending for it.
  if (deviceOutletIdOrNull(database) !== outlet.id) {
    return new AppError('FORBIDDEN', 'Titik lokasi hanya bisa dikirim dari HP yang dipasang di cabang ini');
  }
  return withinOutlets([outlet.id], allowedLocationIds(database, session.userId))
    ? null
    : new AppError('FORBIDDEN', outsideAccess);
}

/** A point further off than this many metres is a guess. */
const pointProposalMaxAccuracyM = 1000;

function pointObstacle(point: GpsPoint, countryCode: string | null): AppError | null {
  const { accuracyM } = point;
  const problem = placeProblem(point, countryCode);
  if (problem) return validationError(mapPointMessages[problem]);
  // Has to come before the limit: zero and negative values would pass it, and NaN would be
  // reported as a weak signal.
  if (!Number.isFinite(accuracyM) || accuracyM <= 0) return validationError('Akurasi GPS tidak terbaca, coba lagi');
  // Exactly 1000 metres is still accepted.
  return accuracyM <= pointProposalMaxAccuracyM
    ? null
    : validationError(
        `Sinyal GPS terlalu lemah (${gpsAccuracyText(accuracyM)}). Pindah ke dekat pintu toko atau ke luar ruangan, lalu coba lagi`,
      );
}
