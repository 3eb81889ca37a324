import { rolePresets, type StaffPosition, type SystemRole, staffPositions } from '../core/config/roles.ts';
import { appIdentity } from '../core/identity.ts';

/** The positions that a role made by the store can stand for. */
export const assignablePositions = staffPositions.filter(({ code }) => code !== 'OWNER');

export const isPositionCode = (code: string | null): code is string =>
  staffPositions.some((position) => position.code === code);

/** The position that a role stands for. A built-in role is its own; nobody becomes owner by a chosen one. */
export function effectivePosition(position: string | null, systemRole: string | null): string {
  if (isPositionCode(systemRole)) return systemRole;
  return isPositionCode(position) && position !== 'OWNER' ? position : 'STAFF';
}

const positionOrStaff = (code: string): StaffPosition =>
  staffPositions.find((position) => position.code === code) ?? (staffPositions.at(-1) as StaffPosition);

/** The most senior of some positions; one that is unknown counts as staff. */
export const topPositionCode = (codes: readonly string[]): string =>
  codes.map(positionOrStaff).reduce((top, position) => {
    const isHigher = position.tier < top.tier;
    const isEarlier = position.tier === top.tier && staffPositions.indexOf(position) < staffPositions.indexOf(top);
    return isHigher || isEarlier ? position : top;
  }, positionOrStaff('STAFF')).code;

/** "Kasir" */
export function positionTitle(code: string): string {
  const { label } = positionOrStaff(code);
  return label.charAt(0).toUpperCase() + label.slice(1);
}

/** A position as this trade calls it. The roles made for it are stored under its `positionTitle`. */
export const positionHere = (code: string): string => positionLabel(code, positionTitle(code));

/** A role as this trade calls it: a workshop's "Petugas" is a "Mekanik", unless the store named the role itself. */
export function positionLabel(systemRole: string | null, roleName: string): string {
  // "Petugas (2)" has its name from the app.
  const [, title, number] = /^(.+)( \(\d+\))$/.exec(roleName) ?? [];
  const position = staffPositions.find(({ code }) => positionTitle(code) === title);
  if (position) return `${positionHere(position.code)}${number}`;
  const role = systemRole as SystemRole;
  const ownLabel = appIdentity.roleLabels[role];
  const isUnnamed = roleName === systemRole || roleName === rolePresets[role]?.label;
  return ownLabel !== undefined && isUnnamed ? ownLabel : roleName;
}

/** What people in a role do, in a sentence; roles that the store made itself have none. */
export const roleDescription = (systemRole: string | null): string | undefined =>
  appIdentity.roleDescriptions[systemRole as SystemRole];
