import { requireRequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { writeSetting } from '../core/settings.ts';
import { type CarriedError, carryError } from '../core/worker-protocol.ts';
import { type StoreSetup, setUpStore } from '../store/set-up-store.ts';
import { seedDefaultWorkshopServices } from './price-list/default-services.ts';

/** Makes the store with all that a workshop begins with. Gives what failed once the store was there. */
export async function setUpWorkshop(services: AppServices, setup: StoreSetup): Promise<CarriedError[]> {
  const failures = await setUpStore(services, setup);
  try {
    // Shared with the other trades: customers pay when they fetch their vehicle.
    writeSetting(services.database, 'laundry.payment', { mode: 'AT_PICKUP', revenueAt: 'PICKUP' });
    seedDefaultWorkshopServices(requireRequestContext(services));
  } catch (error) {
    failures.push(carryError(error));
  }
  return failures;
}
