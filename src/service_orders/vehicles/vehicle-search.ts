import type { AppDatabase } from '../../core/database/database.ts';
import { allOf, type SqlPart } from '../../core/database/sql-part.ts';
import { rowsWithText } from '../../core/database/text-index.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { plateKey } from './plates.ts';
import { vehicleTexts } from './vehicle-indexes.ts';

export interface VehicleSearch {
  /** Part of a plate, of an owner's name or of a make; all vehicles when empty. */
  search?: string;
  /** Only this customer's. */
  customerId?: string | null;
  limit: number;
}

export type FoundVehicle = Pick<Row<'vehicles'>, 'id' | 'plate' | 'type' | 'brand' | 'model' | 'color'> & {
  plateKey: string;
  ownerName: string | null;
};

interface VehicleSearchResult {
  vehicles: FoundVehicle[];
  /** How many there are beyond the limit too. */
  count: number;
}

/** Plates that begin with what was typed come first. */
export function searchVehicles(
  { database }: RequestContext,
  { search = '', customerId = null, limit }: VehicleSearch,
): VehicleSearchResult {
  const words = search.trim();
  const key = plateKey(words);
  const { sql, params } = allOf(
    { sql: 'v.deleted_at IS NULL', params: [] },
    customerId === null ? null : { sql: 'v.customer_id = ?', params: [customerId] },
    words === '' ? null : matching(database, words, key),
  );
  const found = `FROM vehicles v LEFT JOIN customers c ON c.id = v.customer_id WHERE ${sql}`;
  const { count } = database.selectOne(`SELECT count(*) AS count ${found}`, params) as { count: number };
  const vehicles = database.selectAll<FoundVehicle>(
    `${foundColumns} ${found} ORDER BY ${key === '' ? '' : 'v.plate_key NOT LIKE ?, '}v.plate_key LIMIT ?`,
    [...params, ...(key === '' ? [] : [`${key}%`]), limit],
  );
  return { vehicles, count };
}

function matching(database: AppDatabase, words: string, key: string): SqlPart {
  const rows = rowsWithText(database, vehicleTexts, key === '' ? [words] : [key, words]);
  // A plate without any letter or digit would be part of every other.
  const plate = key === '' ? null : `%${key}%`;
  return allOf(rows === null ? null : { sql: 'v.rowid IN (SELECT value FROM json_each(?))', params: [rows] }, {
    sql: '(v.plate_key LIKE ? OR c.name LIKE ? OR v.brand LIKE ?)',
    params: [plate, `%${words}%`, `%${words}%`],
  });
}

const foundColumns = `SELECT v.id, v.plate_key AS plateKey, v.plate, v.type, v.brand, v.model, v.color, c.name AS ownerName`;

/** The first that such a search would give. Where enough plates begin so, nothing else has to be looked through. */
export function suggestVehicles(context: RequestContext, plate: string, limit: number): FoundVehicle[] {
  const key = plateKey(plate);
  const beginning = context.database.selectAll<FoundVehicle>(
    `${foundColumns} FROM vehicles v LEFT JOIN customers c ON c.id = v.customer_id
     WHERE v.deleted_at IS NULL AND v.plate_key >= ? AND v.plate_key < ? ORDER BY v.plate_key LIMIT ?`,
    // No plate holds a letter after Z.
    [key, `${key}~`, limit],
  );
  return beginning.length === limit ? beginning : searchVehicles(context, { search: plate, limit }).vehicles;
}
