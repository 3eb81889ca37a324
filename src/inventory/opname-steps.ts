import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { groupBy } from '../core/group-by.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { movementIdOf } from './document-movements.ts';
import { recordStockMovement } from './ledger.ts';

/** What somebody has changed of a line. What they left alone keeps what is stored, perhaps by another device. */
export interface OpnameCountEntry {
  lineId: string;
  /** Null for a line that is not counted after all. */
  countedMilli?: number | null;
  reason?: string;
}

/** Keeps what was counted so far. */
export function saveOpnameCounts(
  context: RequestContext,
  opnameId: string,
  entries: readonly OpnameCountEntry[],
): void {
  for (const { lineId, countedMilli, reason } of entries) {
    if (countedMilli && countedMilli < 0) throw invalidError('Jumlah hitung tidak boleh negatif', lineId);
    if (reason && reason.trim().length > 300) throw invalidError('Alasan terlalu panjang', lineId);
  }
  const { database, session } = context;
  runInTransaction(database, () => {
    requireDraftOpname(context, opnameId);
    for (const { lineId, countedMilli, reason } of entries) {
      updateWhere(
        database,
        'stock_opname_items',
        { counted_qty_milli: countedMilli, reason: reason === undefined ? undefined : trimOrNull(reason) },
        'id = ? AND opname_id = ?',
        [lineId, opnameId],
      );
      if (database.lastChangeCount() === 0) throw notFoundError('Baris opname');
    }
    // Also where another phone has posted the count meanwhile: it goes on.
    updateWhere(database, 'stock_opnames', { status: 'DRAFT' }, 'id = ?', [opnameId]);
    writeAuditLog(database, session.userId, 'UPDATE', 'stock_opnames', {
      entityId: opnameId,
      note: `${entries.length} baris dihitung`,
    });
  });
}

/** Gives a count up. Its figures stay on record, the stock as it is. */
export function cancelStockOpname(context: RequestContext, opnameId: string): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const { number } = requireDraftOpname(context, opnameId);
    updateWhere(database, 'stock_opnames', { status: 'CANCELLED' }, 'id = ?', [opnameId]);
    writeAuditLog(database, session.userId, 'CANCEL', 'stock_opnames', { entityId: opnameId, after: { number } });
  });
}

interface CountedLine extends Pick<Row<'stock_opname_items'>, 'id' | 'variant_id' | 'system_qty_milli' | 'reason'> {
  counted_qty_milli: number;
  isFractional: boolean;
}

/**
 * Moves the stock by what the count found too much or too little. That is measured against the stock of the moment in
 * which the count began, so that whatever was sold or received since then stays in it.
 */
export function postStockOpname(context: RequestContext, opnameId: string): { adjusted: number; counted: number } {
  const { database, session } = context;
  return runInTransaction(database, () => {
    const { number, location_id } = requireDraftOpname(context, opnameId);
    const lines = countedLines(database, opnameId);
    if (lines.length === 0) throw invalidError('Belum ada barang yang dihitung');
    // Somebody may have gone on counting on a phone that hadn't heard of an earlier posting: then only the rest moves.
    const movements = database.selectAll<Row<'stock_movements'>>(
      "SELECT * FROM stock_movements WHERE ref_type = 'opname' AND ref_id = ? ORDER BY id",
      [opnameId],
    );
    const moved = groupBy(movements, ({ variant_id }) => variant_id);
    const now = nowIso();
    let adjusted = 0;
    for (const line of lines) {
      const { id, variant_id, system_qty_milli, counted_qty_milli, reason, isFractional } = line;
      if (!isFractional && counted_qty_milli % 1000 !== 0) {
        throw invalidError('Jumlah hitung harus bilangan bulat untuk satuan ini', id);
      }
      const before = moved.get(variant_id) ?? [];
      const movedMilli = before.reduce((sum, { qty_milli }) => sum + qty_milli, 0);
      const qtyMilli = counted_qty_milli - system_qty_milli - movedMilli;
      if (qtyMilli === 0) continue;
      recordStockMovement(database, {
        id: movementIdOf([id, ...before.map((movement) => movement.id)].join('|'), 'COUNT'),
        variantId: variant_id,
        locationId: location_id,
        type: 'OPNAME',
        qtyMilli,
        refType: 'opname',
        refId: opnameId,
        reason: reason ?? `Selisih stock opname ${number}`,
        userId: session.userId,
        at: now,
      });
      adjusted++;
    }
    updateWhere(database, 'stock_opnames', { status: 'POSTED', posted_at: now }, 'id = ?', [opnameId]);
    const result = { counted: lines.length, adjusted };
    writeAuditLog(database, session.userId, 'POST', 'stock_opnames', {
      entityId: opnameId,
      after: { number, ...result },
    });
    return result;
  });
}

const countedLines = (database: AppDatabase, opnameId: string): CountedLine[] =>
  database.selectAll(
    `SELECT x.id, x.variant_id, x.system_qty_milli, x.counted_qty_milli, x.reason, u.fractional IS 1 AS isFractional
     FROM stock_opname_items x
       JOIN item_variants v ON v.id = x.variant_id
       JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
     WHERE x.opname_id = ? AND x.counted_qty_milli IS NOT NULL ORDER BY x.rowid`,
    [opnameId],
  );

/** A count that may still change. */
function requireDraftOpname(context: RequestContext, opnameId: string): Row<'stock_opnames'> {
  const opname =
    context.database.selectOne<Row<'stock_opnames'>>('SELECT * FROM stock_opnames WHERE id = ?', [opnameId]) ??
    fail(notFoundError('Stock opname'));
  requireOwnOutletDocument(context, opname.location_id);
  if (opname.status !== 'DRAFT') {
    throw invalidError('Stock opname sudah diposting/dibatalkan dan tidak bisa diubah');
  }
  return opname;
}
