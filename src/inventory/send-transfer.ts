import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { maySellBelowZero } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { requireActiveLocation } from '../store/outlet-row.ts';
import { catchUpWithOthers } from '../sync/catch-up.ts';
import { movementIdOf } from './document-movements.ts';
import { qtyMilliPlainText, recordStockMovement, stockLevelRow } from './ledger.ts';
import { requireMovable } from './moved-goods.ts';
import {
  getStockTransfer,
  requireBranchDevice,
  requireDestination,
  type TransferLine,
  transferLines,
} from './transfer-records.ts';

/** The goods leave their outlet, at what they cost there now. */
export function sendStockTransfer(context: RequestContext, transferId: string): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const { number, from_location_id: fromId, to_location_id: toId } = getStockTransfer(database, transferId, 'DRAFT');
    const from = requireActiveLocation(database, fromId);
    const to = requireDestination(database, toId);
    requireBranchDevice(context, fromId, 'Pengiriman transfer');
    const lines = transferLines(database, transferId);
    if (lines.length === 0) throw invalidError('Transfer belum berisi barang');
    if (!maySellBelowZero(context)) requireEnoughStock(database, from, lines);

    const now = nowIso();
    for (const { id, variant_id, qty_milli, goods } of lines) {
      requireMovable(goods);
      const { avgCost } = recordStockMovement(database, {
        id: movementIdOf(id, 'SEND'),
        variantId: variant_id,
        locationId: fromId,
        type: 'TRANSFER_OUT',
        qtyMilli: -qty_milli,
        refType: 'transfer',
        refId: transferId,
        reason: `Transfer ${number} ke ${to.name}`,
        userId: session.userId,
        at: now,
      });
      updateWhere(database, 'stock_transfer_items', { unit_cost: avgCost }, 'id = ?', [id]);
    }
    updateWhere(database, 'stock_transfers', { status: 'SENT', sent_at: now }, 'id = ?', [transferId]);
    writeAuditLog(database, session.userId, 'SEND', 'stock_transfers', {
      entityId: transferId,
      before: { status: 'DRAFT' },
      after: { status: 'SENT', number },
    });
  });
}

function requireEnoughStock(database: AppDatabase, from: Row<'locations'>, lines: readonly TransferLine[]): void {
  const short = lines.flatMap(({ variant_id, qty_milli, goods }) => {
    const onHandMilli = stockLevelRow(database, variant_id, from.id)?.on_hand_milli ?? 0;
    if (onHandMilli >= qty_milli) return [];
    return [`${goods.name} (stok ${qtyMilliPlainText(onHandMilli)}, dikirim ${qtyMilliPlainText(qty_milli)})`];
  });
  if (short.length > 0) {
    throw new AppError(
      'INSUFFICIENT_STOCK',
      `Stok di ${from.name} tidak mencukupi (stok minus tidak diizinkan): ${short.join(', ')}`,
    );
  }
}

/** Gives up a draft, or takes back what is on its way. Tells whether goods came back. */
export async function cancelStockTransfer(context: RequestContext, transferId: string): Promise<boolean> {
  const { database, session, services } = context;
  const known = getStockTransfer(database, transferId);
  if (known.status === 'SENT') {
    requireBranchDevice(context, known.from_location_id, 'Pembatalan transfer yang sudah dikirim');
    // The goods may have arrived meanwhile: then nothing can be taken back.
    if (!(await catchUpWithOthers(services))) {
      throw new AppError(
        'TRANSFER_OFFLINE',
        'Transfer yang sudah dikirim hanya bisa dibatalkan saat online. Periksa koneksi lalu coba lagi.',
      );
    }
  }
  return runInTransaction(database, () => {
    const transfer = getStockTransfer(database, transferId);
    const { status } = transfer;
    const isOnItsWay = status === 'SENT';
    if (status !== 'DRAFT' && !isOnItsWay) {
      throw invalidError('Hanya transfer draf atau yang sedang dikirim yang bisa dibatalkan');
    }
    const now = nowIso();
    if (isOnItsWay) takeGoodsBack(context, transfer, now);
    updateWhere(database, 'stock_transfers', { status: 'CANCELLED' }, 'id = ?', [transferId]);
    writeAuditLog(database, session.userId, 'CANCEL', 'stock_transfers', {
      entityId: transferId,
      before: { status },
      after: { status: 'CANCELLED' },
    });
    return isOnItsWay;
  });
}

/** As much as has left the outlet, at the cost at which it left. */
function takeGoodsBack({ database, session }: RequestContext, transfer: Row<'stock_transfers'>, at: string): void {
  const { id: transferId, number, from_location_id: locationId } = transfer;
  for (const { id, variant_id: variantId, unit_cost: unitCost } of transferLines(database, transferId)) {
    const { sentMilli } = database.selectOne(
      `SELECT total(-qty_milli) AS sentMilli FROM stock_movements
       WHERE ref_type = 'transfer' AND ref_id = ? AND type = 'TRANSFER_OUT' AND variant_id = ? AND location_id = ?`,
      [transferId, variantId, locationId],
    ) as { sentMilli: number };
    if (sentMilli === 0) continue;
    recordStockMovement(database, {
      id: movementIdOf(id, 'ARRIVE'),
      variantId,
      locationId,
      type: 'TRANSFER_IN',
      qtyMilli: sentMilli,
      unitCost,
      refType: 'transfer',
      refId: transferId,
      reason: `Batal transfer ${number}`,
      userId: session.userId,
      at,
    });
  }
}
