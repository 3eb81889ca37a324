import { updateWhere } from '../core/database/rows.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { saveVehicle, type VehicleInput } from '../service_orders/vehicles/save-vehicle.ts';
import type { TestStore } from './test-store.ts';

/** A motorcycle of which nothing but its plate is known. */
export const vehicle = (change: Partial<VehicleInput> = {}): VehicleInput => ({
  plate: 'B 1234 XYZ',
  type: 'MOTOR',
  brand: null,
  model: null,
  color: null,
  year: null,
  note: null,
  odometer: null,
  customerId: null,
  ...change,
});

/** Adds a vehicle and gives its id. Other columns are written without a check. */
export function addVehicle(
  { context, database }: TestStore,
  input: Partial<VehicleInput>,
  change?: RowChange<'vehicles'>,
): string {
  const id = saveVehicle(context, vehicle(input));
  if (change) updateWhere(database, 'vehicles', change, 'id = ?', [id]);
  return id;
}
