import { isVehicleType, vehicleTypeLabels } from '../../core/config/vehicle-types.ts';
import type { Vehicle } from './vehicle-records.ts';

type Described = Pick<Vehicle, 'brand' | 'model' | 'color'>;

/** "Honda · Beat · Merah", of which everything may be missing. */
const vehicleLabel = ({ brand, model, color }: Described): string => [brand, model, color].filter(Boolean).join(' · ');

/** The same behind what kind of vehicle it is: "Motor · Honda · Beat". */
export const vehicleDescription = (vehicle: Described & Pick<Vehicle, 'type'>): string =>
  [vehicleTypeLabel(vehicle.type), vehicleLabel(vehicle)].filter(Boolean).join(' · ');

/** A type that only later versions know has no words here. */
export const vehicleTypeLabel = (type: string | null): string =>
  type !== null && isVehicleType(type) ? vehicleTypeLabels[type] : '';
