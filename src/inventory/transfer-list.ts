import { hasPermission } from '../core/access.ts';
import { currentLocationId } from '../core/location.ts';
import { findLocation } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { transferLines } from './transfer-records.ts';

interface TransferListRow {
  id: string;
  number: string;
  status: string;
  createdAt: string;
  fromName: string;
  toName: string;
  itemCount: number;
  /** Less arrived than was sent. */
  isShort: boolean;
}

/** The transfers into and out of this outlet that are still open, however old, and the newest of the others. */
export function listStockTransfers({ database }: RequestContext): TransferListRow[] {
  const here = currentLocationId(database);
  return database.selectAll(
    `SELECT t.id, t.number, t.status, t.created_at AS createdAt, coalesce(f.name, '-') AS fromName,
       coalesce(d.name, '-') AS toName, (SELECT count(*) FROM stock_transfer_items WHERE transfer_id = t.id) AS itemCount,
       t.status = 'RECEIVED' AND EXISTS (
         SELECT 1 FROM stock_transfer_items WHERE transfer_id = t.id AND received_qty_milli < qty_milli
       ) AS isShort
     FROM stock_transfers t
       LEFT JOIN locations f ON f.id = t.from_location_id
       LEFT JOIN locations d ON d.id = t.to_location_id
     WHERE t.from_location_id = ? OR t.to_location_id = ?
     ORDER BY t.status IN ('DRAFT', 'SENT') DESC, t.created_at DESC LIMIT 200`,
    [here, here],
  );
}

/** A transfer with what can be done with it at this outlet. */
export interface TransferDetail {
  number: string;
  status: string;
  note: string | null;
  fromName: string;
  toName: string;
  lines: TransferLineView[];
  canSend: boolean;
  canReceive: boolean;
  canCancel: boolean;
}

export interface TransferLineView {
  id: string;
  name: string;
  unitCode: string | null;
  sentMilli: number;
  receivedMilli: number;
}

/** Null for a transfer that neither leaves from here nor comes here. */
export function loadStockTransfer(context: RequestContext, transferId: string): TransferDetail | null {
  const { database } = context;
  const here = currentLocationId(database);
  const transfer = database.selectOne<Row<'stock_transfers'>>(
    'SELECT * FROM stock_transfers WHERE id = ? AND ? IN (from_location_id, to_location_id)',
    [transferId, here],
  );
  if (!transfer) return null;
  const { number, status, note, from_location_id, to_location_id } = transfer;
  const isFromHere = from_location_id === here;
  const sendsGoods = hasPermission(context, 'branches.manage');
  return {
    number,
    status,
    note,
    fromName: findLocation(database, from_location_id)?.name ?? '-',
    toName: findLocation(database, to_location_id)?.name ?? '-',
    lines: transferLines(database, transferId).map(({ id, goods, qty_milli, received_qty_milli }) => ({
      id,
      name: goods.name,
      unitCode: goods.unitCode,
      sentMilli: qty_milli,
      receivedMilli: received_qty_milli,
    })),
    canSend: sendsGoods && status === 'DRAFT' && isFromHere,
    canReceive: status === 'SENT' && to_location_id === here,
    canCancel: sendsGoods && (status === 'DRAFT' || (status === 'SENT' && isFromHere)),
  };
}
