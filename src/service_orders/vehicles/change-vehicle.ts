import { runInTransaction } from '../../core/database/transaction.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { saveVehicle, type VehicleInput } from './save-vehicle.ts';
import { getVehicle } from './vehicle-records.ts';

/** What the form of a known vehicle changes. Its mileage comes with its visits. */
export type VehicleEdit = Pick<VehicleInput, 'type' | 'brand' | 'model' | 'color' | 'note'>;

export const editVehicle = (context: RequestContext, vehicleId: string, edit: VehicleEdit): void =>
  changeVehicle(context, vehicleId, edit);

export const changeVehicleOwner = (context: RequestContext, vehicleId: string, customerId: string): void =>
  changeVehicle(context, vehicleId, { customerId });

export function changeVehicle(context: RequestContext, vehicleId: string, change: Partial<VehicleInput>): void {
  runInTransaction(context.database, () => {
    const { plate, type, brand, model, color, year, note, odometer, customer_id } = getVehicle(
      context.database,
      vehicleId,
    );
    saveVehicle(context, {
      ...{ plate, type, brand, model, color, year, note, odometer, customerId: customer_id },
      ...change,
    });
  });
}
