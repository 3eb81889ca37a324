import type { AppDatabase } from '../../core/database/database.ts';
import { uuidV5 } from '../../core/ids.ts';
import type { Row } from '../../core/schema/contract.ts';

/** How a mechanic has graded one point of a vehicle. */
export type InspectionCheck = Row<'service_order_checks'>;

const idNamespace = 'a900cbad-9c2c-4901-8cac-e5699c8b9687';

/** Two mechanics who look at the same point write the same row. Its photos carry the id before anybody has graded it. */
export const checkRowId = (orderId: string, pointKey: string): string => uuidV5(idNamespace, `${orderId}:${pointKey}`);

export const serviceOrderChecks = (database: AppDatabase, orderId: string): InspectionCheck[] =>
  database.selectAll('SELECT * FROM service_order_checks WHERE order_id = ? AND deleted_at IS NULL', [orderId]);
