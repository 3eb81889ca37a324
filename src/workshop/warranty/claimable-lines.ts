import type { AppDatabase } from '../../core/database/database.ts';
import { type DayKey, localDateOf } from '../../core/dates.ts';
import { groupThousands } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { nowIso } from '../../core/time.ts';
import { formatNumericDate } from '../../printing/receipt-lines.ts';
import { billableLinesOfOrders } from '../../service_orders/bill/billable-lines.ts';
import { keptLines } from '../../service_orders/kept-lines.ts';
import { workshopKindsSql } from '../../service_orders/order-kinds.ts';
import type { OrderLine, ServiceOrder } from '../../service_orders/order-records.ts';
import { serviceDueText } from '../../service_orders/service-due-text.ts';
import { owedParts } from '../parts/waiting-parts.ts';
import { severalPieces } from './claimed-pieces.ts';

/** Work or a part of an earlier visit, with which the customer may come back. */
export interface ClaimableLine {
  id: string;
  orderId: string;
  description: string;
  /** How many of them can be claimed one by one; otherwise 1. */
  pieces: number;
  /** "INV-1 · s.d. 13.000 km atau 28/02/2026" */
  terms: string;
  /** Why it is no longer under warranty, or null. */
  blockReason: string | null;
}

type PaidOrder = ServiceOrder & { sale_number: string | null };

/** What a vehicle ever had under warranty, from its last visit back. Without a reading only the days count. */
export function claimableLines({ database }: RequestContext, vehicleId: string, km: number | null): ClaimableLine[] {
  const orders = database.selectAll<PaidOrder>(
    `SELECT o.*, s.number AS sale_number FROM service_orders o LEFT JOIN sales s ON s.id = o.sale_id
     WHERE o.kind IN ${workshopKindsSql} AND o.status = 'PICKED_UP' AND json_extract(o.details_json, '$.vehicleId') = ?
     ORDER BY o.picked_up_at DESC`,
    [vehicleId],
  );
  const billed = billableLinesOfOrders(database, orders);
  const allBilled = [...billed.values()].flatMap(({ lines }) => lines);
  const blockReasonOf = claimBlocker(database, allBilled, km);
  const piecesOf = severalPieces(
    database,
    allBilled.map(({ id }) => id),
  );
  return orders.flatMap(({ id: orderId, number, sale_number }) =>
    (billed.get(orderId)?.lines ?? []).flatMap((line) => {
      const until = serviceDueText(line.warranty_until_date, line.warranty_until_km);
      if (until === '') return [];
      const { id, description } = line;
      const terms = `${sale_number ?? number} · s.d. ${until}`;
      return [{ id, orderId, description, pieces: piecesOf.get(id) ?? 1, terms, blockReason: blockReasonOf(line) }];
    }),
  );
}

/** Tells of any of the billed lines why it can't be claimed any more, or null. */
export function claimBlocker(
  database: AppDatabase,
  billed: readonly OrderLine[],
  km: number | null,
): (line: OrderLine) => string | null {
  const today = localDateOf(nowIso());
  const kept = new Set(keptLines(database, billed).map(({ id }) => id));
  const orderIds = new Set(billed.map(({ order_id }) => order_id));
  const owed = new Set(owedParts(database, [...orderIds]).map(({ id }) => id));
  return (line) => {
    if (!kept.has(line.id)) return 'Sudah diretur, uangnya kembali ke pelanggan';
    return owed.has(line.id) ? 'Part ini belum datang' : warrantyBlockReason(line, today, km);
  };
}

type Warranty = Pick<OrderLine, 'warranty_until_date' | 'warranty_until_km'>;

/** The last day and the last kilometre still count. */
export function warrantyBlockReason(
  { warranty_until_date: date, warranty_until_km: limit }: Warranty,
  today: DayKey,
  km: number | null,
): string | null {
  if (!date && limit === null) return 'Item ini tidak bergaransi';
  if (date && today > date) return `Garansi sudah lewat (berlaku s.d. ${formatNumericDate(date)})`;
  if (limit !== null && km !== null && km > limit) {
    return `Garansi sudah lewat (berlaku s.d. ${groupThousands(limit)} km)`;
  }
  return null;
}
