import { allowedLocationIds } from '../core/access.ts';
import { hasMultipleStores, type LocationRecord } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import { accessibleOutlets } from '../staff/outlet-access.ts';

/** The outlets that the signed-in user can narrow a list to; none for who only ever sees one. */
export const listBranchChoices = (context: RequestContext): LocationRecord[] =>
  userSeesSeveralOutlets(context) ? accessibleOutlets(context, { storesOnly: true }) : [];

function userSeesSeveralOutlets({ database, session }: RequestContext): boolean {
  const allowed = allowedLocationIds(database, session.userId);
  return hasMultipleStores(database) && (allowed === null || allowed.length > 1);
}
