import { loadDrawerNotices } from '../cash/drawer-notices.ts';
import { ownerRequestContext } from '../core/access.ts';
import { underWay } from '../core/files/rows.ts';
import type { LongWork } from '../core/long-work.ts';
import type { AppServices } from '../core/services.ts';
import { loadMapReminder } from '../directory/map-reminder.ts';
import { countDueVehicles, loadWorkshopHome } from '../workshop/workshop-home.ts';

/**
 * Reads for nobody what the home menu will show: while a PIN is typed nobody waits for it, and after the first time it
 * takes a fraction.
 */
export function* warmUpHome(services: AppServices): LongWork<void> {
  const context = ownerRequestContext(services);
  if (!context) return;
  for (const read of [loadWorkshopHome, countDueVehicles, loadDrawerNotices, loadMapReminder]) {
    read(context);
    yield underWay;
  }
}
