import type { ActivityAction } from '../../core/activity-labels.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../../core/approval.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError } from '../../core/errors.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { displayPlate, plateKey, validatePlate } from './plates.ts';
import { forgetReminder, noNextService } from './save-vehicle.ts';
import { findVehicleRow, getVehicle, type Vehicle, vehicleIdFromPlate } from './vehicle-records.ts';

interface PlateCorrection {
  /** A vehicle is known by its plate, so this is another one. */
  id: string;
  movedOrders: number;
}

/**
 * Gives a vehicle the plate that it really has, with everything that is known of it. A vehicle that stands under that
 * plate already is the same one.
 */
export function correctPlate(
  context: RequestContext,
  vehicleId: string,
  newPlate: string,
  approval: SupervisorApproval | null = null,
): PlateCorrection {
  const { database, session } = context;
  return runInTransaction(database, () => {
    const approvedBy = requireSupervisorApproval(context, 'services.manage', approval);
    const old = getVehicle(database, vehicleId);
    const problem = validatePlate(newPlate);
    if (problem) throw invalidError(problem, 'plate');
    const now = nowIso();
    const plate = displayPlate(newPlate);
    const id = vehicleIdFromPlate(newPlate);
    const log = (action: ActivityAction, before: object, after: object, note?: string) =>
      writeAuditLog(database, session.userId, action, 'vehicles', { entityId: old.id, at: now, before, after, note });
    if (id === old.id) {
      updateWhere(database, 'vehicles', { plate }, 'id = ?', [id]);
      log('UPDATE', { plate: old.plate }, { plate });
      return { id, movedOrders: 0 };
    }

    const target = findVehicleRow(database, id);
    const known = target?.deleted_at === null ? target : null;
    const values = { plate_key: plateKey(newPlate), plate, ...joinedVehicle(old, known) };
    if (target) {
      updateWhere(database, 'vehicles', { ...values, deleted_at: null }, 'id = ?', [id]);
    } else {
      insertRow(database, 'vehicles', { id, ...values, created_at: now, updated_at: now });
    }
    if (known && hasNextService(known) && known.customer_id !== values.customer_id) forgetReminder(database, id);
    const movedOrders = moveVehicleHistory(database, old.id, { id, plate }, now);
    // Should it come back, it must not remind of the same visit.
    updateWhere(database, 'vehicles', { deleted_at: now, ...noNextService }, 'id = ?', [old.id]);
    log(
      'CHANGE_PLATE',
      { id: old.id, plate: old.plate, customerId: old.customer_id },
      {
        ...{ id, plate, merged: known !== null, movedOrders },
        approvedBy: approvedBy === session.userId ? undefined : approvedBy,
      },
      `Plat ${old.plate} → ${plate}`,
    );
    return { id, movedOrders };
  });
}

/** All that goes along to another plate: whoever adds a column says here what becomes of it. */
type KnownOfVehicle = Omit<
  Vehicle,
  'id' | 'plate' | 'plate_key' | 'created_at' | 'updated_at' | 'deleted_at' | 'version'
>;

/** What was noted under the right plate goes before, but the owner is who came under the wrong one. */
function joinedVehicle(old: Vehicle, known: Vehicle | null): KnownOfVehicle {
  const scheduled = known && hasNextService(known) ? known : old;
  return {
    type: known && known.type !== 'OTHER' ? known.type : old.type,
    brand: known?.brand ?? old.brand,
    model: known?.model ?? old.model,
    color: known?.color ?? old.color,
    year: known?.year ?? old.year,
    note: known?.note ?? old.note,
    vin: known?.vin ?? old.vin,
    engine_no: known?.engine_no ?? old.engine_no,
    customer_id: old.customer_id ?? known?.customer_id ?? null,
    odometer: Math.max(old.odometer ?? 0, known?.odometer ?? 0) || null,
    next_service_date: scheduled.next_service_date,
    next_service_km: scheduled.next_service_km,
    service_advice: scheduled.service_advice,
    service_advice_at: scheduled.service_advice_at,
    service_advice_order_id: scheduled.service_advice_order_id,
    reminded_of: scheduled.reminded_of,
  };
}

const hasNextService = ({ next_service_date, next_service_km, service_advice }: Vehicle): boolean =>
  (next_service_date ?? next_service_km ?? service_advice) !== null;

/** Orders of every kind name their vehicle. Gives how many there were. */
function moveVehicleHistory(
  database: AppDatabase,
  fromId: string,
  { id, plate }: Pick<Vehicle, 'id' | 'plate'>,
  now: string,
): number {
  database.execute(
    `UPDATE service_orders SET details_json = json_set(details_json, '$.vehicleId', ?, '$.plate', ?), updated_at = ?
     WHERE json_extract(details_json, '$.vehicleId') = ?`,
    [id, plate, now, fromId],
  );
  return database.lastChangeCount();
}
