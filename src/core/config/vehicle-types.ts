import type { WorkshopMode } from '../identity.ts';

/** In the order in which they are offered. */
export const vehicleTypeLabels = {
  MOTOR: 'Motor',
  CAR_SMALL: 'Mobil kecil',
  CAR_BIG: 'Mobil besar',
  OTHER: 'Lainnya',
} as const;

export type VehicleType = keyof typeof vehicleTypeLabels;

export const vehicleTypes = Object.keys(vehicleTypeLabels) as VehicleType[];

export const isVehicleType = (type: string): type is VehicleType => Object.hasOwn(vehicleTypeLabels, type);

/** Reminders, warranty and the queue know only these two. */
export type VehicleClass = 'MOTOR' | 'CAR';

/** What is neither motorcycle nor car counts as what the workshop mostly serves. */
export function vehicleModeOfType(type: string | null, mode: WorkshopMode): VehicleClass {
  if (type === 'MOTOR') return 'MOTOR';
  return type === 'CAR_SMALL' || type === 'CAR_BIG' || mode === 'CAR' ? 'CAR' : 'MOTOR';
}

/** The kinds of vehicle for which such a workshop has prices. */
export const pricedVehicleTypes = (mode: WorkshopMode): VehicleType[] =>
  vehicleTypes.filter((type) => type !== 'OTHER' && (mode === 'BOTH' || (type === 'MOTOR') === (mode === 'MOTOR')));
