import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { requireOutletRow } from '../store/outlet-row.ts';
import { requireMapProfileAccess } from './map-profile-access.ts';

/** To what the owner agrees by switching the listing on. */
export const consentVersion = 2;

/** True for a listing whose owner has agreed to less than it shows today. */
export const needsConsentRenewal = ({
  public_listed,
  public_consent_version,
}: Pick<Row<'locations'>, 'public_listed' | 'public_consent_version'>): boolean =>
  public_listed === 1 && (public_consent_version ?? 0) < consentVersion;

/** Somebody has looked at what a listing shows today, and agrees. False when nobody had to be asked any more. */
export function confirmPublicConsent(context: RequestContext, locationId: string): boolean {
  const { database } = context;
  requireMapProfileAccess(context, locationId);
  return runInTransaction(database, () => {
    const outlet = requireOutletRow(database, locationId, 'Cabang');
    if (!needsConsentRenewal(outlet)) return false;
    const change = { public_consent_version: consentVersion };
    updateWhere(database, 'locations', change, 'id = ?', [locationId]);
    return true;
  });
}
