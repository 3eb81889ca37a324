import type { AppDatabase } from './database/database.ts';
import { currentLocationIdOrNull } from './location.ts';
import type { Row } from './schema/contract.ts';
import { compareText } from './texts.ts';

export interface LocationRecord {
  id: string;
  name: string;
  code: string | null;
  address: string | null;
  active: boolean;
  isDefault: boolean;
}

export interface LocationFilter {
  activeOnly?: boolean;
  /** Leaves out warehouses. */
  storesOnly?: boolean;
}

const recordColumns = 'id, name, code, address, active, is_default';
type LocationRow = Pick<Row<'locations'>, 'id' | 'name' | 'code' | 'address' | 'active' | 'is_default'>;

/** The store's outlets and warehouses, the main one first and closed ones last. */
export function listLocations(
  database: AppDatabase,
  { activeOnly = false, storesOnly = false }: LocationFilter = {},
): LocationRecord[] {
  return database
    .selectAll<LocationRow>(
      `SELECT ${recordColumns} FROM locations WHERE deleted_at IS NULL${activeOnly ? ' AND active = 1' : ''}${storesOnly ? " AND type = 'STORE'" : ''}`,
    )
    .map(locationFromRow)
    .sort(compareLocations);
}

const locationFromRow = ({ id, name, code, address, active, is_default }: LocationRow): LocationRecord => ({
  id,
  name,
  code,
  address,
  active: active === 1,
  isDefault: is_default === 1,
});

function compareLocations(a: LocationRecord, b: LocationRecord): number {
  if (a.isDefault !== b.isDefault) return a.isDefault ? -1 : 1;
  if (a.active !== b.active) return a.active ? -1 : 1;
  return compareText(a.name.toLowerCase(), b.name.toLowerCase());
}

/** Also finds outlets that were deleted: old records still name them. */
export function findLocation(database: AppDatabase, id: string | null): LocationRecord | null {
  const row = database.selectOne<LocationRow>(`SELECT ${recordColumns} FROM locations WHERE id = ?`, [id]);
  return row && locationFromRow(row);
}

export const currentLocationOrNull = (database: AppDatabase): LocationRecord | null =>
  findLocation(database, currentLocationIdOrNull(database));

/** "Cabang Timur (TMR)" */
export const outletLabel = ({ name, code }: Pick<LocationRecord, 'name' | 'code'>): string =>
  code ? `${name} (${code})` : name;

/** Where customers can come, and devices can stand. */
export const openStores = (database: AppDatabase): LocationRecord[] =>
  listLocations(database, { activeOnly: true, storesOnly: true });

export const isOpenStore = (database: AppDatabase, id: string | null): boolean =>
  openStores(database).some((store) => store.id === id);

/** True when people have to tell outlets apart. */
export function hasMultipleStores(database: AppDatabase): boolean {
  const row = database.selectOne<{ n: number }>(
    "SELECT COUNT(*) AS n FROM locations WHERE deleted_at IS NULL AND active = 1 AND type = 'STORE'",
  );
  return (row?.n ?? 0) >= 2;
}

/** The outlet of this device, where people have to tell it from others. */
export const ownOutletName = (database: AppDatabase): string | null =>
  hasMultipleStores(database) ? (currentLocationOrNull(database)?.name ?? null) : null;
