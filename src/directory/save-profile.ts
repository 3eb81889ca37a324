/*
 * Writes one outlet's map profile to its row in `locations` and tells the rest of the system about
 * it. Access is checked first. Then, inside one transaction, the row as it stands is read,
 * compared with the columns that the profile turns into, and updated only when one of them
 * differs. The row from before and the row read back afterwards both feed the audit entry. Last
 * comes a mark for publishing: off the map, or due to be sent.
 */
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, validationError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { moveBusinessWith } from '../store/business-profile.ts';
import { requireOutletRow } from '../store/outlet-row.ts';
import { type MapProfile, mapProfileFromRow, mapProfileToColumns } from './map-profile.ts';
import { mayListOutlets, requireMapProfileAccess } from './map-profile-access.ts';
import { auditProfileChange, roughPoint } from './profile-audit.ts';
import { consentVersion } from './public-consent.ts';
import { markOffMap, markPublicProfileDue } from './publishing/push-state.ts';
import { requireValidProfile } from './validate-profile.ts';

const addressMax = 300;

/**
 * Saves how an outlet stands on the public map, with its address when one is given (null for none). False when nothing
 * differed.
 */
export function saveMapProfile(
  context: RequestContext,
  locationId: string,
  profile: MapProfile,
  address?: string | null,
): boolean {
  // An `address` of `undefined` means that the caller doesn't deal with the address at all, while
  // null clears it.
  const { database } = context;
  requireMapProfileAccess(context, locationId);
  return runInTransaction(database, () => {
    const outlet = requireOutletRow(database, locationId, 'Cabang');
    const before = mapProfileFromRow(outlet);
    // Only the step from unlisted to listed needs this right. Whoever has passed the access check
    // may still edit an outlet that is listed already, or take it off the map.
    if (profile.listed && !before.listed && !mayListOutlets(context)) {
      throw new AppError('FORBIDDEN', 'Hanya Pemilik yang bisa menyalakan "Tampilkan di peta Kovani"');
    }
    requireValidProfile(profile, outlet.type);
    const now = nowIso();
    // Spreading `false` adds nothing, so without an address the change has no such column, and
    // both the comparison and the update leave it alone.
    const change: RowChange<'locations'> = {
      ...mapProfileToColumns(profile),
      ...(address !== undefined && { address: checkedAddress(address) }),
      ...listingStamps(context, profile.listed, before.listed, now),
    };
    const stored = new Map(Object.entries(outlet));
    // Compares just the columns in the change. A fresh listing carries the current time as its
    // stamp and so counts as a difference, whereas one that stays on adds no stamps and can come
    // out equal.
    if (Object.entries(change).every(([column, value]) => stored.get(column) === value)) return false;

    updateWhere(database, 'locations', change, 'id = ?', [locationId]);
    // `outlet` is still the row as it was before the update, so this call gets the old state
    // together with the new address.
    if (change.address !== undefined) moveBusinessWith(database, outlet, change.address);
    // Read again so that the audit entry shows what the row holds now rather than what was asked
    // for.
    const after = requireOutletRow(database, locationId);
    auditProfileChange(context, locationId, {
      before: { ...roughPoint(before), ...(address !== undefined && { address: outlet.address }) },
      after: { ...roughPoint(mapProfileFromRow(after)), ...(address !== undefined && { address: after.address }) },
      note:
        profile.listed === before.listed ? undefined : `Tampil di peta ${profile.listed ? 'dinyalakan' : 'dimatikan'}`,
    });
    // Leaving the map is marked for this outlet alone. Every other change, even to an outlet that
    // isn't listed, marks the profile as due.
    if (before.listed && !profile.listed) markOffMap(database, locationId);
    else markPublicProfileDue(database);
    return true;
  });
}

function checkedAddress(typed: string | null): string | null {
  const address = trimOrNull(typed);
  // The limit counts what is left after trimming: 300 characters pass, 301 are refused. Null
  // passes through as no address.
  if (address && address.length > addressMax) {
    throw validationError(`Alamat maksimal ${addressMax} huruf`, 'address');
  }
  return address;
}

/** A listing that stays on keeps the day on which its owner agreed to it. */
function listingStamps(
  { session }: RequestContext,
  isListed: boolean,
  wasListed: boolean,
  now: string,
): RowChange<'locations'> {
  // Switching off clears who listed the outlet and when, but leaves `public_consent_version` as it
  // was.
  if (!isListed) return { public_listed_at: null, public_listed_by: null };
  return wasListed
    ? {}
    : { public_listed_at: now, public_listed_by: session.userId, public_consent_version: consentVersion };
}
