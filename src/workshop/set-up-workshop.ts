import type { WorkshopMode } from '../core/identity.ts';
import { requireRequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { type CarriedError, carryError } from '../core/worker-protocol.ts';
import { type StoreSetup, setUpStore } from '../store/set-up-store.ts';
import { setWorkshopMode } from './workshop-mode.ts';

interface WorkshopSetup extends StoreSetup {
  workshopMode: WorkshopMode;
}

/** Makes the store with all that a workshop begins with. Gives what failed once the store was there. */
export async function setUpWorkshop(services: AppServices, setup: WorkshopSetup): Promise<CarriedError[]> {
  const failures = await setUpStore(services, setup);
  try {
    setWorkshopMode(requireRequestContext(services), setup.workshopMode);
  } catch (error) {
    failures.push(carryError(error));
  }
  return failures;
}
