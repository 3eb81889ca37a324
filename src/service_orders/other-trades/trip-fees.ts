import * as v from 'valibot';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable, updateWhere } from '../../core/database/rows.ts';
import { groupThousands } from '../../core/formats.ts';
import { orNull } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { readSetting } from '../../core/settings.ts';
import { estimateTotalOfLines } from '../bill/line-totals.ts';
import { addServiceOrderEvent, type OrderLine, serviceOrderLines } from '../order-records.ts';

type Trip = Row<'service_trips'>;

const tripShape = v.object({
  mode: v.fallback(v.picklist(['NONE', 'DELIVERY', 'PICKUP', 'BOTH']), 'BOTH'),
  freeFeeMinTotal: orNull(v.pipe(v.number(), v.integer(), v.minValue(1))),
});

/** Whether a laundry fetches and brings, and from which total on for nothing. */
export const tripServiceSettings = (database: AppDatabase) => readSetting(database, 'laundry.trips', tripShape);

/** Keeps the fees of an order's trips in step with its lines. Only laundries make trips. */
export function settleTripFees(context: RequestContext, orderId: string, now: string): void {
  if (!hasTable(context.database, 'service_trips')) return;
  relinkTripFeeLines(context, orderId);
  applyFreeDeliveryRule(context, orderId, now);
}

const tripsOf = (database: AppDatabase, orderId: string): Trip[] =>
  database.selectAll('SELECT * FROM service_trips WHERE order_id = ? ORDER BY created_at, id', [orderId]);

const feeTexts: Readonly<Record<string, string>> = { PICKUP: 'Ongkir Jemput', DELIVERY: 'Ongkir Antar' };

/** A fee line that was written anew has another id; its trip takes the first that looks like its own. */
function relinkTripFeeLines({ database }: RequestContext, orderId: string): void {
  const free = new Map(serviceOrderLines(database, orderId).map((line) => [line.id, line]));
  for (const { id, kind, fee, fee_line_id } of tripsOf(database, orderId)) {
    if (fee_line_id === null || free.delete(fee_line_id)) continue;
    const isFee = (line: OrderLine) =>
      line.variant_id === null &&
      line.qty_milli === 1000 &&
      line.unit_price === fee &&
      line.description === (feeTexts[kind] ?? 'Ongkir ');
    const line = [...free.values()].find(isFee);
    if (line) free.delete(line.id);
    updateWhere(database, 'service_trips', { fee_line_id: line?.id ?? null }, 'id = ?', [id]);
  }
}

function applyFreeDeliveryRule(context: RequestContext, orderId: string, now: string): void {
  const { database, session } = context;
  const { freeFeeMinTotal } = tripServiceSettings(database);
  if (freeFeeMinTotal === null) return;
  const trips = tripsOf(database, orderId);
  const lines = serviceOrderLines(database, orderId);
  const goods = lines.filter(({ id }) => !trips.some(({ fee_line_id }) => fee_line_id === id));
  if (estimateTotalOfLines(goods) < freeFeeMinTotal) return;
  for (const { id, number, status, fee, fee_line_id } of trips) {
    if (status === 'CANCELLED' || fee <= 0 || !lines.some((line) => line.id === fee_line_id)) continue;
    database.execute('DELETE FROM service_order_lines WHERE id = ?', [fee_line_id]);
    updateWhere(database, 'service_trips', { fee: 0, fee_line_id: null }, 'id = ?', [id]);
    addServiceOrderEvent(context, orderId, {
      at: now,
      note: `${number}: gratis ongkir (belanja ≥ Rp${groupThousands(freeFeeMinTotal)})`,
    });
    writeAuditLog(database, session.userId, 'UPDATE', 'service_trips', {
      entityId: id,
      before: { fee, feeLineId: fee_line_id },
      after: { fee: 0, feeLineId: null },
      note: 'Gratis ongkir',
    });
  }
}
