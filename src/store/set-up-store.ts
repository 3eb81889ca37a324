import { checkpoint } from '../core/database/checkpoint.ts';
import { hashPinInBackground } from '../core/pin.ts';
import type { AppServices } from '../core/services.ts';
import { loadUserSession } from '../core/session.ts';
import { writeMeta } from '../core/settings.ts';
import { type CarriedError, carryError } from '../core/worker-protocol.ts';
import { setSignedInSession } from '../staff/signed-in-session.ts';
import { createStore, type NewOwner, type NewStore } from './create-store.ts';
import type { HeardFrom } from './heard-from.ts';
import { forgetJoin } from './join-store.ts';
import { recordTermsAcceptance } from './terms-acceptance.ts';

export interface StoreSetup {
  store: NewStore;
  owner: NewOwner;
  heardFrom: HeardFrom | null;
}

/** Makes the store and signs its owner in. Gives what failed once the store was there, for its owner to know. */
export async function setUpStore(services: AppServices, setup: StoreSetup): Promise<CarriedError[]> {
  const { database, device } = services;
  const pinHash = await hashPinInBackground(setup.owner.pin);
  forgetJoin(services);
  const ownerId = createStore(database, setup.store, setup.owner, pinHash);
  // The store exists by now and can't be made again: what fails from here on must not keep its owner out.
  const failures = [
    () => recordTermsAcceptance(database, device.model, ownerId),
    () => setup.heardFrom && writeMeta(database, 'heard_from', setup.heardFrom),
    () => checkpoint(database),
  ].flatMap(failureOf);
  setSignedInSession(services, loadUserSession(database, ownerId));
  return failures;
}

function failureOf(step: () => unknown): CarriedError[] {
  try {
    step();
    return [];
  } catch (error) {
    return [carryError(error)];
  }
}
