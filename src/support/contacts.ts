/*
 * Turns stored customer and staff rows into the contacts that the server is told of, or into null
 * for a row that isn't to be sent. Both builders check the row's id and time against the same
 * shape and then take the common fields from one helper. Staff rows also need a map from role id
 * to position code, which has to be built from the roles table first.
 */
import * as v from 'valibot';
import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import { listOf, readJson } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';
import type { CustomerContact, StaffContact } from '../core/server-api/support.ts';
import { trimOrNull } from '../core/texts.ts';
import { effectivePosition, topPositionCode } from '../staff/positions.ts';

const idShape = v.pipe(v.string(), v.regex(/^[A-Za-z0-9_-]{1,64}$/));
const personShape = v.object({
  id: idShape,
  updated_at: v.pipe(v.string(), v.regex(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d{1,9})?Z$/)),
});
const staffDebtShape = v.object({ staffKasbon: v.unknown() });

/** An owner who has a hundred outlets needs no list of them. */
const mostOutlets = 100;

/** Null for whom the server needn't know: the customer that stands for all strangers, and the debts of staff. */
export function customerContact(row: Row<'customers'>): CustomerContact | null {
  // No readable flags, a missing staffKasbon and a stored null all count as no debt. An empty
  // object does count, so {"staffKasbon":{}} keeps the row back.
  const isStaffDebt = (readJson(row.flags_json, staffDebtShape)?.staffKasbon ?? null) !== null;
  if (!v.is(personShape, row) || isWalkInCustomer(row.id) || isStaffDebt) return null;
  // A customer whose merged_into is their own id, or has another form than an id, goes out with
  // mergedInto null.
  return {
    kind: 'CUSTOMER',
    ...personOf(row),
    email: filled(row.email),
    memberNo: filled(row.member_no),
    mergedInto: row.merged_into !== row.id && v.is(idShape, row.merged_into) ? row.merged_into : null,
  };
}

/** Null for a row that the server couldn't keep. */
export function staffContact(row: Row<'users'>, positions: ReadonlyMap<string, string>): StaffContact | null {
  if (!v.is(personShape, row)) return null;
  const position = positions.get(row.role_id);
  const isOwner = position === 'OWNER';
  const outletRoles = readJson(row.location_roles_json, v.record(v.string(), v.unknown())) ?? {};
  // The filter comes before the cut, so that entries with a bad outlet id or an unknown role don't
  // use up any of the hundred places. The key "not an id" fails because of its spaces.
  const locationRoles = Object.entries(isOwner ? {} : outletRoles)
    .map(([outletId, roleId]) => [outletId, positions.get(String(roleId))])
    .filter((entry): entry is [string, string] => v.is(idShape, entry[0]) && entry[1] !== undefined)
    .slice(0, mostOutlets);
  const locationIds = isOwner ? [] : (readJson(row.location_ids_json, listOf(idShape)) ?? []);
  // An unknown role gives undefined here and a row without the courier mark gives false; the test
  // for strings below drops both before the top position is chosen.
  const held = [position, ...locationRoles.map(([, code]) => code), row.courier === 1 && 'COURIER'];
  // Repeated outlet ids go before the cut, and an empty list is sent as null.
  return {
    kind: 'STAFF',
    ...personOf(row),
    role: topPositionCode(held.filter((code) => typeof code === 'string')),
    locationRoles: locationRoles.length > 0 ? Object.fromEntries(locationRoles) : null,
    locationIds: locationIds.length > 0 ? [...new Set(locationIds)].slice(0, mostOutlets) : null,
    active: row.active === 1,
    mergedInto: null,
  };
}

export const positionsOfRoles = (roles: readonly Row<'roles'>[]): ReadonlyMap<string, string> =>
  new Map(roles.map(({ id, position, system_role }) => [id, effectivePosition(position, system_role)]));

const personOf = ({ id, name, phone, deleted_at, updated_at }: Row<'customers'> | Row<'users'>) => ({
  localId: id,
  name: filled(name),
  phone: filled(phone),
  deleted: deleted_at !== null,
  updatedAt: updated_at,
});

/** As it is stored: the server compares it with what it has. */
const filled = (text: string | null): string | null => (trimOrNull(text) === null ? null : text);
