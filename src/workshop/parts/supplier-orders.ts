import { businessInfoFor } from '../../core/business-info.ts';
import { fail, invalidError, notFoundError } from '../../core/errors.ts';
import { formatQtyMilliText } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { compareText } from '../../core/texts.ts';
import { getServiceOrderRow } from '../../service_orders/order-records.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';
import { requestedParts } from '../request-parts.ts';
import { type WaitingPart, waitingParts } from './waiting-parts.ts';

/** A part that a customer waits for. */
export interface WaitingPartLine
  extends Pick<WaitingPart, 'id' | 'orderNumber' | 'description' | 'plate' | 'supplierName' | 'isFetched'> {
  orderId: string;
  supplierId: string | null;
  /** The day on which it should come, such as "2026-07-01". */
  eta: string | null;
  /** Null for what a mechanic has asked for, in their own words. */
  qtyMilli: number | null;
}

/** Of all outlets: whoever buys, buys for all. What nobody may have ordered yet comes first. */
export const waitingSpecialOrderLines = ({ database }: RequestContext): WaitingPartLine[] => [
  ...[...requestedParts(database)].map(([orderId, description]) => {
    const order = getServiceOrderRow(database, orderId);
    const { plate } = workshopDetails(order);
    const notOrdered = { supplierId: null, supplierName: null, eta: null, qtyMilli: null, isFetched: false };
    return { id: orderId, orderId, orderNumber: order.number, description, plate, ...notOrdered };
  }),
  ...byEta(waitingParts(database)).map((part) => {
    const { id, order_id: orderId, orderNumber, description, plate, isFetched } = part;
    const { supplier_id: supplierId, supplierName, part_eta: eta, qty_milli: qtyMilli } = part;
    return { id, orderId, orderNumber, description, plate, isFetched, supplierId, supplierName, eta, qtyMilli };
  }),
];

const byEta = (parts: readonly WaitingPart[]): WaitingPart[] =>
  parts.toSorted((a, b) => compareText(a.part_eta ?? '', b.part_eta ?? ''));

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
  const parts = byEta(waitingParts(database, 'l.supplier_id = ?', [supplierId]));
  if (parts.length === 0) throw invalidError(`Belum ada part yang dipesan ke ${name}`);
  const text = [
    `Halo ${name},`,
    `Kami dari ${businessInfoFor(database, null).name} ingin memesan:`,
    ...parts.map(
      ({ description, qty_milli, orderNumber }) =>
        `- ${description} × ${formatQtyMilliText(qty_milli)} (untuk ${orderNumber})`,
    ),
    'Mohon info harga & kapan bisa dikirim. Terima kasih.',
    'Baris yang sudah ada di pesan kami sebelumnya tidak perlu dikirim lagi.',
  ].join('\n');
  return { text, phone };
}
