import type { OrderLineInput } from '../service_orders/order-line-input.ts';
import { plainLine } from '../workshop/picked-line.ts';
import type { VehicleIntakeRequest } from '../workshop/vehicle-intake.ts';
import { vehicle } from './test-vehicles.ts';

/** Work that somebody has picked, unless the change says otherwise. */
export const lineInput = (change: Partial<OrderLineInput> = {}): OrderLineInput => ({
  ...plainLine,
  variantId: null,
  description: '',
  ...change,
});

let intakes = 0;

/** A motorcycle that comes in, of which nobody says whose it is. */
export const intake = (change: Partial<VehicleIntakeRequest> = {}): VehicleIntakeRequest => ({
  ...vehicle(),
  id: `intake-${++intakes}`,
  vin: null,
  engineNo: null,
  ownerName: null,
  ownerPhone: null,
  odometer: 12_000,
  odometerReset: null,
  complaint: 'Rem bunyi',
  fuel: null,
  belongings: null,
  bay: null,
  promisedAt: null,
  lines: [],
  note: null,
  deposit: null,
  approveNow: false,
  freeService: false,
  ...change,
});
