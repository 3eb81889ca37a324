import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';

/**
 * While one phone corrects a plate, another may write an order under the old one. Then that stays a vehicle: nobody knows
 * whether it was the same mistake again, and whoever does corrects it once more. The plus keeps SQLite on the index of
 * the orders' vehicles.
 */
export const keepVehiclesWithOrders = (database: AppDatabase): void =>
  updateWhere(
    database,
    'vehicles',
    { deleted_at: null },
    `deleted_at IS NOT NULL AND EXISTS (
       SELECT 1 FROM service_orders WHERE json_extract(details_json, '$.vehicleId') = +vehicles.id)`,
    [],
  );
