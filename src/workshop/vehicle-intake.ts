import { isVehicleType, vehicleModeOfType } from '../core/config/vehicle-types.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { stableTextId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { type OrderDeposit, postOrderDeposit } from '../service_orders/order-deposit.ts';
import { requireCashierRight } from '../service_orders/order-guards.ts';
import type { OrderLineInput } from '../service_orders/order-line-input.ts';
import { displayPlate, plateKey, validatePlate } from '../service_orders/vehicles/plates.ts';
import { saveVehicle, type VehicleInput } from '../service_orders/vehicles/save-vehicle.ts';
import { findVehicleByPlate, vehicleIdFromPlate } from '../service_orders/vehicles/vehicle-records.ts';
import { workshopDetails } from '../service_orders/workshop-details.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { approveEstimate } from './approve-estimate.ts';
import { createWorkshopOrder } from './create-order.ts';
import { resolveIntakeCustomer } from './intake-customer.ts';
import { validateOdometer } from './odometer.ts';
import { nextQueueNumber } from './queue.ts';

/** What the front desk notes when a vehicle comes in. */
export interface VehicleIntakeRequest extends Required<Omit<VehicleInput, 'note'>> {
  /** Becomes that of the order: sent twice, the vehicle comes in once. */
  id: string;
  ownerName: string | null;
  ownerPhone: string | null;
  /** Why the odometer shows less than last time. */
  odometerReset: string | null;
  complaint: string;
  fuel: string | null;
  belongings: string | null;
  /** The lift. */
  bay: string | null;
  promisedAt: string | null;
  lines: readonly OrderLineInput[];
  note: string | null;
  deposit: OrderDeposit | null;
  /** The customer stands there and agrees to the estimate. */
  approveNow: boolean;
  /** The stamp card is full, and the customer takes what it gives. */
  freeService: boolean;
}

/** Takes a vehicle in with all that goes with it, or not at all. Gives the id of its order. */
export function postVehicleIntake(context: RequestContext, request: VehicleIntakeRequest): string {
  const { database } = context;
  const { plate, type, odometer, lines, deposit, approveNow } = request;
  const plateProblem = validatePlate(plate);
  if (plateProblem) throw invalidError(plateProblem, 'plate');
  if (!isVehicleType(type)) throw invalidError('Pilih jenis kendaraan', 'type');
  const odometerProblem = validateOdometer({ km: odometer, isRequired: type !== 'OTHER' });
  if (odometerProblem) throw invalidError(odometerProblem, 'odometer');
  if (approveNow) requireCashierRight(context, 'Menyetujui estimasi atas nama pelanggan');
  return runInTransaction(database, () => {
    const id = orderIdOf(database, request);
    if (hasRow(database, 'service_orders', id)) return id;
    const known = findVehicleByPlate(database, plate);
    const customerId = resolveIntakeCustomer(context, request, known?.customer_id ?? null);
    const vehicleId = saveVehicle(context, {
      ...request,
      customerId,
      note: known?.note ?? null,
      // The order tells the vehicle what its odometer shows now.
      odometer: known?.odometer ?? null,
    });
    const isQueued = vehicleModeOfType(type, workshopSettings(database).mode) === 'MOTOR';
    const order = createWorkshopOrder(context, {
      ...request,
      id,
      customerId,
      details: {
        ...request,
        vehicleId,
        plate: displayPlate(plate),
        vehicleType: type,
        queueNo: isQueued ? nextQueueNumber(database, 'WORKSHOP') : null,
        diagnosis: null,
        estimateRev: 0,
        estimateSentAt: null,
        approvedVia: null,
        nextService: null,
        nextServiceBefore: null,
        untold: false,
        keepPhotos: false,
      },
    });
    if (deposit) postOrderDeposit(context, order, deposit, order.received_at);
    // What has no price yet is asked for on the order.
    if (approveNow && lines.length > 0 && !lines.some(({ needsPrice }) => needsPrice)) approveEstimate(context, id);
    return id;
  });
}

/** A form that comes back after it was saved may be filled in for the next vehicle: that has an order of its own. */
function orderIdOf(database: AppDatabase, { id, plate }: VehicleIntakeRequest): string {
  const saved = findRow(database, 'service_orders', id);
  const isOther = saved && workshopDetails(saved).vehicleId !== vehicleIdFromPlate(plate);
  return isOther ? stableTextId(`intake|${id}|${plateKey(plate)}`) : id;
}
