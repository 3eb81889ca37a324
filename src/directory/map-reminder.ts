import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { orNull } from '../core/json.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { missingForMap } from '../store/outlet-text.ts';
import { mapProfileDenial, mayListOutlets } from './map-profile-access.ts';
import { type PendingPoint, pendingPointOf } from './pending-point.ts';

/** An outlet that customers can't find yet. */
interface IncompleteOutlet {
  id: string;
  name: string;
  /** "kategori", "wilayah", "titik lokasi"; nothing where its owner only has to switch it on, as they had wanted. */
  missing: string[];
  createdAt: string;
}

/** What keeps outlets off the public map, for who can mend it. */
export interface MapReminder {
  severalOutlets: boolean;
  incomplete: IncompleteOutlet[];
  pendingPoints: PendingPoint[];
}

/** Null when there is nothing to remind the signed-in user of, or nothing new since somebody closed the reminder. */
export function loadMapReminder(context: RequestContext): MapReminder | null {
  const { database } = context;
  const outlets = database
    .selectAll<Row<'locations'>>(
      `SELECT * FROM locations
       WHERE deleted_at IS NULL AND archived_at IS NULL AND active = 1 AND type = 'STORE' ORDER BY is_default DESC, name`,
    )
    .filter(({ id }) => mapProfileDenial(context, id) === null);
  const { dismissedAt, wantedFor } = readSetting(database, settingKey, reminderShape);
  // What was once on the map was taken off it.
  const isStillWanted = ({ id, public_consent_version }: Row<'locations'>) =>
    id === wantedFor && public_consent_version === null && mayListOutlets(context);
  const incomplete = outlets
    .filter((outlet) => missingForMap(outlet).length > 0 || isStillWanted(outlet))
    .map((outlet) => ({
      id: outlet.id,
      name: outlet.name,
      missing: missingForMap(outlet),
      createdAt: outlet.created_at,
    }));
  const pendingPoints = outlets.flatMap((outlet) => pendingPointOf(database, outlet) ?? []);
  const times = [...pendingPoints.map(({ sentAt }) => sentAt), ...incomplete.map(({ createdAt }) => createdAt)];
  return times.some((time) => dismissedAt === null || time > dismissedAt)
    ? { severalOutlets: hasMultipleStores(database), incomplete, pendingPoints }
    : null;
}

const settingKey = 'mapProfileReminder';
const reminderShape = v.object({ dismissedAt: orNull(v.string()), wantedFor: orNull(v.string()) });

/** The owner of a new store wants its outlet on the map, but hasn't told enough for that. */
export const noteWantedOnMap = (database: AppDatabase, outletId: string): void =>
  writeSetting(database, settingKey, { dismissedAt: null, wantedFor: outletId });

/** The reminder stays away until another outlet or another point comes. */
export const dismissMapReminder = ({ database }: RequestContext): void =>
  writeSetting(database, settingKey, { dismissedAt: nowIso() });
