import * as v from 'valibot';
import { orNull } from '../core/json.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { missingForMap } from '../store/outlet-text.ts';
import { mapProfileDenial } from './map-profile-access.ts';
import { type PendingPoint, pendingPointOf } from './pending-point.ts';

/** An outlet that customers can't find yet. */
interface IncompleteOutlet {
  id: string;
  name: string;
  /** "kategori", "wilayah", "titik lokasi" */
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
  const incomplete = outlets
    .map((outlet) => ({
      id: outlet.id,
      name: outlet.name,
      missing: missingForMap(outlet),
      createdAt: outlet.created_at,
    }))
    .filter(({ missing }) => missing.length > 0);
  const pendingPoints = outlets.flatMap((outlet) => pendingPointOf(database, outlet) ?? []);
  const { dismissedAt } = readSetting(database, settingKey, reminderShape);
  const times = [...pendingPoints.map(({ sentAt }) => sentAt), ...incomplete.map(({ createdAt }) => createdAt)];
  return times.some((time) => dismissedAt === null || time > dismissedAt)
    ? { severalOutlets: hasMultipleStores(database), incomplete, pendingPoints }
    : null;
}

const settingKey = 'mapProfileReminder';
const reminderShape = v.object({ dismissedAt: orNull(v.string()) });

/** The reminder stays away until another outlet or another point comes. */
export const dismissMapReminder = ({ database }: RequestContext): void =>
  writeSetting(database, settingKey, { dismissedAt: nowIso() });
