import { vehicleModeOfType } from '../../core/config/vehicle-types.ts';
import type { WorkshopMode } from '../../core/identity.ts';
import type { ServiceOrder } from '../../service_orders/order-records.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';
import type { InspectionCheck } from './inspection-checks.ts';

/** What a mechanic looks at, in the order of the round. Stored grades know the points by their keys. */
const inspectionTemplates = {
  MOTOR: {
    brake_front: 'Rem depan',
    brake_rear: 'Rem belakang',
    tires: 'Ban depan & belakang',
    chain_cvt: 'Rantai / CVT',
    engine_oil: 'Oli mesin',
    battery: 'Aki',
    lights_horn: 'Lampu & klakson',
    spark_plug: 'Busi',
    air_filter: 'Filter udara',
    suspension: 'Kaki-kaki & shock',
  },
  CAR: {
    brake_front: 'Rem depan',
    brake_rear: 'Rem belakang',
    tires: 'Ban (alur & kondisi)',
    tire_pressure: 'Tekanan ban',
    engine_oil: 'Oli mesin',
    coolant: 'Air radiator (coolant)',
    battery: 'Aki',
    lights_horn: 'Lampu & klakson',
    wipers: 'Wiper & air wiper',
    ac: 'AC',
    air_filter: 'Filter udara',
    suspension: 'Kaki-kaki & shock',
    body: 'Body / lecet',
    interior: 'Interior',
    fuel: 'BBM',
  },
} as const;

export type InspectionTemplate = keyof typeof inspectionTemplates;

interface InspectionPoint {
  key: string;
  label: string;
}

export const inspectionTemplatePoints = (template: InspectionTemplate): InspectionPoint[] =>
  Object.entries(inspectionTemplates[template]).map(([key, label]) => ({ key, label }));

/** An inspection goes on as it began, whatever somebody writes about the vehicle meanwhile. */
export function inspectionTemplateOf(
  order: ServiceOrder,
  checks: readonly InspectionCheck[],
  mode: WorkshopMode,
): InspectionTemplate {
  const [begun] = checks;
  if (begun) return begun.template === 'CAR' ? 'CAR' : 'MOTOR';
  return vehicleModeOfType(order.kind === 'WORKSHOP' ? workshopDetails(order).vehicleType : null, mode);
}
