import { loadDrawerNotices } from '../cash/drawer-notices.ts';
import { ownerRequestContext } from '../core/access.ts';
import { hasTable } from '../core/database/rows.ts';
import { underWay } from '../core/files/rows.ts';
import type { LongWork } from '../core/long-work.ts';
import type { AppServices } from '../core/services.ts';
import { loadMapReminder } from '../directory/map-reminder.ts';
import { countDueVehicles, loadWorkshopHome } from '../workshop/workshop-home.ts';

/**
 * Reads for nobody what the home menu will show: while a PIN is typed nobody waits for it, and after the first time it
 * takes a fraction. Other trades have another home.
 */
export function* warmUpHome(services: AppServices): LongWork<void> {
  const context = ownerRequestContext(services);
  const isWorkshop = ['vehicles', 'service_order_approvals'].every((table) => hasTable(services.database, table));
  if (!context || !isWorkshop) return;
  for (const read of [loadWorkshopHome, countDueVehicles, loadDrawerNotices, loadMapReminder]) {
    read(context);
    yield underWay;
  }
}
