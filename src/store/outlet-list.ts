import type { AppDatabase } from '../core/database/database.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import { currentLocationOrNull, type LocationRecord } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';

export interface OutletRow extends Row<'locations'> {
  /** The outlet in which this device works. */
  isDevice: boolean;
  /** Who answers for it. */
  managerName: string | null;
}

export interface OutletList {
  outlets: OutletRow[];
  deviceOutlet: LocationRecord | null;
  syncEnabled: boolean;
}

export const loadOutletList = ({ database }: RequestContext): OutletList => ({
  outlets: listOutletRows(database),
  deviceOutlet: currentLocationOrNull(database),
  syncEnabled: syncEnabled(loadSyncSettings(database)),
});

/** Every outlet and warehouse with all that is known of it, the main one first and closed ones last. */
export const listOutletRows = (database: AppDatabase): OutletRow[] =>
  database.selectAll(
    `SELECT l.*, l.id = ? AS isDevice, u.name AS managerName FROM locations l LEFT JOIN users u ON u.id = l.manager_user_id
     WHERE l.deleted_at IS NULL ORDER BY l.is_default DESC, l.active DESC, l.name`,
    [currentLocationIdOrNull(database)],
  );
