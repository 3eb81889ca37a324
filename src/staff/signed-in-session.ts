import { clearManagedOutlet } from '../core/location.ts';
import type { AppServices } from '../core/services.ts';
import type { UserSession } from '../core/session.ts';

/** Says who works on this device from now on; nobody (null) locks it for the next person. */
export function setSignedInSession(services: AppServices, session: UserSession | null): void {
  if (session === null) clearManagedOutlet(services.database);
  services.session = session;
}
