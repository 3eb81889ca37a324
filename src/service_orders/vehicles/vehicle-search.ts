import type { SqlValue } from '../../core/database/database.ts';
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
  const conditions = ['v.deleted_at IS NULL'];
  const params: SqlValue[] = [];
  const add = (sql: string, ...values: SqlValue[]) => {
    conditions.push(sql);
    params.push(...values);
  };
  if (customerId !== null) add('v.customer_id = ?', customerId);
  if (words !== '') {
    const rows = rowsWithText(database, vehicleTexts, key === '' ? [words] : [key, words]);
    if (rows !== null) add('v.rowid IN (SELECT value FROM json_each(?))', rows);
    // A plate without any letter or digit would be part of every other.
    const plate = key === '' ? null : `%${key}%`;
    add('(v.plate_key LIKE ? OR c.name LIKE ? OR v.brand LIKE ?)', plate, `%${words}%`, `%${words}%`);
  }
  const found = `FROM vehicles v LEFT JOIN customers c ON c.id = v.customer_id WHERE ${conditions.join(' AND ')}`;
  const { count } = database.selectOne(`SELECT count(*) AS count ${found}`, params) as { count: number };
  const vehicles = database.selectAll<FoundVehicle>(
    `${foundColumns} ${found} ORDER BY ${key === '' ? '' : 'v.plate_key NOT LIKE ?, '}v.plate_key LIMIT ?`,
    [...params, ...(key === '' ? [] : [`${key}%`]), limit],
  );
  return { vehicles, count };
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
