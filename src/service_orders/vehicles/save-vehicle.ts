import { writeAuditLog } from '../../core/audit.ts';
import { isVehicleType } from '../../core/config/vehicle-types.ts';
import { memberIdOf } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError, validationError } from '../../core/errors.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { camelCase, trimOrNull } from '../../core/texts.ts';
import { nowIso } from '../../core/time.ts';
import { getLiveCustomer } from '../../customers/customer-view.ts';
import { resolveMergedCustomer } from '../../customers/merged-customers.ts';
import { dropUnsentMessages } from '../../sync/outgoing-messages.ts';
import { displayPlate, plateKey, validatePlate } from './plates.ts';
import { findVehicleRow, type Vehicle, vehicleIdFromPlate } from './vehicle-records.ts';

export interface VehicleInput {
  plate: string;
  type: string;
  brand: string | null;
  model: string | null;
  color: string | null;
  year: number | null;
  note: string | null;
  odometer: number | null;
  /** The owner. */
  customerId: string | null;
  /** This and the engine's number stay as they are when left out. */
  vin?: string | null;
  engineNo?: string | null;
}

/** Writes down the vehicle of a plate, new or known, and gives its id. What is null is cleared. */
export function saveVehicle({ database, session }: RequestContext, input: VehicleInput): string {
  const fields = checkVehicle(input);
  return runInTransaction(database, () => {
    const now = nowIso();
    const key = plateKey(input.plate);
    const id = vehicleIdFromPlate(key);
    const values = {
      plate_key: key,
      plate: displayPlate(key),
      ...fields,
      customer_id: resolveVehicleOwner(database, input.customerId),
    };
    const stored = findVehicleRow(database, id);
    if (stored) {
      const revived = stored.deleted_at === null ? {} : { deleted_at: null, ...noNextService };
      updateWhere(database, 'vehicles', { ...values, ...revived }, 'id = ?', [id]);
      const formerOwner = stored.customer_id && resolveMergedCustomer(database, stored.customer_id);
      if (formerOwner !== values.customer_id) forgetReminder(database, id);
    } else {
      insertRow(database, 'vehicles', { id, ...values, created_at: now, updated_at: now });
    }
    writeAuditLog(database, session.userId, stored ? 'UPDATE' : 'CREATE', 'vehicles', {
      entityId: id,
      at: now,
      before: stored && vehicleJson(stored),
      after: vehicleJson(values),
    });
    return id;
  });
}

/** A new owner hasn't been reminded of the next service, and the former one hears no more of it. */
export function forgetReminder(database: AppDatabase, vehicleId: string): void {
  dropUnsentMessages(database, vehicleId);
  updateWhere(database, 'vehicles', { reminded_of: null }, 'id = ? AND reminded_of IS NOT NULL', [vehicleId]);
}

/** A plate that comes back may have been somebody's typing error, with the schedule of another vehicle. */
export const noNextService = {
  next_service_date: null,
  next_service_km: null,
  service_advice: null,
  service_advice_at: null,
  service_advice_order_id: null,
} satisfies Partial<Vehicle>;

/** As the log keeps it. */
const vehicleJson = (vehicle: Partial<Vehicle>): object =>
  Object.fromEntries(Object.entries(vehicle).map(([column, value]) => [camelCase(column), value]));

type VehicleText = 'brand' | 'model' | 'color' | 'note' | 'vin' | 'engineNo';

function checkVehicle(input: VehicleInput) {
  const { plate, type, year, odometer } = input;
  const plateProblem = validatePlate(plate);
  if (plateProblem) throw invalidError(plateProblem, 'plate');
  if (!isVehicleType(type)) throw validationError('Jenis kendaraan tidak valid', 'type');
  if (year !== null && (year < 1900 || year > 2100)) throw validationError('Tahun kendaraan tidak valid', 'year');
  if (odometer !== null && odometer < 0) throw validationError('Kilometer tidak boleh negatif', 'odometer');
  const text = (field: VehicleText, longest: number, label: string) => {
    const typed = input[field];
    if (typed && typed.trim().length > longest) {
      throw validationError(`${label} maksimal ${longest} karakter`, field);
    }
    return typed === undefined ? undefined : trimOrNull(typed);
  };
  return {
    type,
    year,
    odometer,
    brand: text('brand', 60, 'Merek'),
    model: text('model', 60, 'Model'),
    color: text('color', 40, 'Warna'),
    note: text('note', 500, 'Catatan'),
    vin: text('vin', 30, 'No. rangka'),
    engine_no: text('engineNo', 30, 'No. mesin'),
  };
}

/** The customer that goes on for this one; nobody owns a vehicle under the name that all share. */
function resolveVehicleOwner(database: AppDatabase, customerId: string | null): string | null {
  const owner = memberIdOf(customerId);
  return owner && getLiveCustomer(database, resolveMergedCustomer(database, owner)).id;
}
