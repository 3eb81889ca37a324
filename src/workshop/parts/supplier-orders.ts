import { businessInfoFor } from '../../core/business-info.ts';
import { fail, invalidError, notFoundError } from '../../core/errors.ts';
import { formatQtyMilliText } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { isWaitedForSql } from './waiting-parts.ts';

/** A part that a customer waits for. */
export interface WaitingPartLine {
  id: string;
  orderId: string;
  orderNumber: string;
  description: string;
  plate: string | null;
  supplierId: string | null;
  supplierName: string | null;
  /** The day on which it should come, such as "2026-07-01". */
  eta: string | null;
  qtyMilli: number;
}

/** Of all outlets: whoever buys, buys for all. */
export const waitingSpecialOrderLines = ({ database }: RequestContext): WaitingPartLine[] =>
  database.selectAll(
    `SELECT l.id, o.id AS orderId, o.number AS orderNumber, l.description,
       json_extract(o.details_json, '$.plate') AS plate, l.supplier_id AS supplierId, s.name AS supplierName,
       l.part_eta AS eta, l.qty_milli AS qtyMilli
     FROM service_order_lines l JOIN service_orders o ON o.id = l.order_id LEFT JOIN suppliers s ON s.id = l.supplier_id
     WHERE ${isWaitedForSql}
     ORDER BY l.part_eta, o.received_at, l.created_at, l.id`,
  );

/** Asks a supplier for everything that was ordered there, to be sent by hand. */
export function supplierOrderMessage(
  context: RequestContext,
  supplierId: string,
): { text: string; phone: string | null } {
  const { database } = context;
  const { name, phone } =
    database.selectOne<{ name: string; phone: string | null }>('SELECT name, phone FROM suppliers WHERE id = ?', [
      supplierId,
    ]) ?? fail(notFoundError('Supplier'));
  const parts = waitingSpecialOrderLines(context).filter((line) => line.supplierId === supplierId);
  if (parts.length === 0) throw invalidError(`Belum ada part yang dipesan ke ${name}`);
  const text = [
    `Halo ${name},`,
    `Kami dari ${businessInfoFor(database, null).name} ingin memesan:`,
    ...parts.map(
      ({ description, qtyMilli, orderNumber }) =>
        `- ${description} × ${formatQtyMilliText(qtyMilli)} (untuk ${orderNumber})`,
    ),
    'Mohon info harga & kapan bisa dikirim. Terima kasih.',
  ].join('\n');
  return { text, phone };
}
