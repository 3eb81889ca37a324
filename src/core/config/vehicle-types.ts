/** In the order in which they are offered. */
export const vehicleTypeLabels = {
  MOTOR: 'Motor',
  CAR_SMALL: 'Mobil kecil',
  CAR_BIG: 'Mobil besar',
  OTHER: 'Lainnya',
} as const;

export type VehicleType = keyof typeof vehicleTypeLabels;
