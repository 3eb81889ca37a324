import type { AppDatabase } from '../../core/database/database.ts';
import { findRow } from '../../core/database/rows.ts';
import { notFoundError } from '../../core/errors.ts';
import { uuidV5 } from '../../core/ids.ts';
import type { Row } from '../../core/schema/contract.ts';
import { plateKey } from './plates.ts';

export type Vehicle = Row<'vehicles'>;

/** Fixed for ever: by it every device of every store gives a plate the same id. */
const vehicleNamespace = '5398b469-3050-4497-a3fd-872346a4dac6';

/** A vehicle is its plate: whoever types that again means the same row. */
export function vehicleIdFromPlate(plate: string): string {
  const key = plateKey(plate);
  if (key === '') throw new Error('vehicleIdFromPlate: empty plate');
  return uuidV5(vehicleNamespace, key);
}

export function getVehicle(database: AppDatabase, vehicleId: string): Vehicle {
  const vehicle = findVehicleRow(database, vehicleId);
  if (!vehicle || vehicle.deleted_at !== null) throw notFoundError('Kendaraan');
  return vehicle;
}

/** Also finds a vehicle that was deleted: it keeps its plate, and comes back with it. */
export const findVehicleRow = (database: AppDatabase, vehicleId: string): Vehicle | null =>
  findRow(database, 'vehicles', vehicleId);

export const findVehicleByPlate = (database: AppDatabase, plate: string): Vehicle | null =>
  database.selectOne('SELECT * FROM vehicles WHERE plate_key = ? AND deleted_at IS NULL', [plateKey(plate)]);

/** Names one service that is due: with its next one a vehicle is reminded anew. */
export const scheduleOf = ({ next_service_date, next_service_km }: Vehicle): string =>
  [next_service_date ?? '', next_service_km ?? ''].join('|');

/** Whether the owner was told of this very date and distance, from whichever device. */
export const wasReminded = (vehicle: Vehicle): boolean => vehicle.reminded_of === scheduleOf(vehicle);
