import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { requireOwnOutletDocument } from '../core/document-outlet.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { movementIdOf } from './document-movements.ts';
import { recordStockMovement } from './ledger.ts';
import { stockAt, type TakenGoods, takenGoods } from './shelf-stock.ts';
import { requireWhole } from './whole-units.ts';

/** What somebody has changed of a line. What they left alone keeps what is stored, perhaps by another device. */
export interface OpnameCountEntry {
  lineId: string;
  /** Null for a line that is not counted after all. */
  countedMilli?: number | null;
  /** When somebody typed it, now by default. What moved before that is part of the count, what moves later isn't. */
  countedAt?: string;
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
    const opname = requireDraftOpname(context, opnameId);
    const taken = takenGoods(database, opname.location_id, opname.created_at);
    dateEarlierCounts(database, opname, taken);
    for (const { lineId, countedMilli, countedAt = nowIso(), reason } of entries) {
      const line =
        database.selectOne<OpnameLine>('SELECT * FROM stock_opname_items WHERE id = ? AND opname_id = ?', [
          lineId,
          opnameId,
        ]) ?? fail(notFoundError('Baris opname'));
      if (countedMilli !== undefined) {
        noteCount(database, opname, line, countedMilli, countedAt, taken);
      }
      if (reason !== undefined) {
        updateWhere(database, 'stock_opname_items', { reason: trimOrNull(reason) }, 'id = ?', [lineId]);
      }
    }
    // Also where another phone has posted the count meanwhile: it goes on.
    updateWhere(database, 'stock_opnames', { status: 'DRAFT' }, 'id = ?', [opnameId]);
    writeAuditLog(database, session.userId, 'UPDATE', 'stock_opnames', {
      entityId: opnameId,
      note: `${entries.length} baris dihitung`,
    });
  });
}

type Opname = Row<'stock_opnames'>;
type OpnameLine = Row<'stock_opname_items'>;

/** Versions that don't note when somebody counts have saved it at that time. The next save is a later one. */
function dateEarlierCounts(database: AppDatabase, opname: Opname, taken: readonly TakenGoods[]): void {
  const lines = database.selectAll<OpnameLine>(
    'SELECT * FROM stock_opname_items WHERE opname_id = ? AND counted_qty_milli IS NOT NULL AND counted_at IS NULL',
    [opname.id],
  );
  for (const line of lines) noteCount(database, opname, line, line.counted_qty_milli, opname.updated_at, taken);
}

/** Writes down what somebody has found, and what there should have been at that moment. */
function noteCount(
  database: AppDatabase,
  { location_id }: Opname,
  { id, variant_id }: OpnameLine,
  countedMilli: number | null,
  at: string,
  taken: readonly TakenGoods[],
): void {
  const { shelfMilli, bookMilli } = stockAt(database, variant_id, location_id, at, taken);
  const count = {
    counted_qty_milli: countedMilli,
    counted_at: countedMilli === null ? null : at,
    system_qty_milli: shelfMilli,
    away_qty_milli: bookMilli - shelfMilli,
  };
  updateWhere(database, 'stock_opname_items', count, 'id = ?', [id]);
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

/**
 * Makes the stock what was counted, from the moment of each count on: what was sold or received since then comes on top.
 * So a movement that another device has made before that moment, and tells only later, makes no difference any more.
 */
export function postStockOpname(context: RequestContext, opnameId: string): { adjusted: number; counted: number } {
  const { database, session } = context;
  return runInTransaction(database, () => {
    const opname = requireDraftOpname(context, opnameId);
    const { number, location_id: locationId, created_at } = opname;
    const taken = takenGoods(database, locationId, created_at);
    dateEarlierCounts(database, opname, taken);
    const lines = countedLines(database, opnameId);
    if (lines.length === 0) throw invalidError('Belum ada barang yang dihitung');
    let adjusted = 0;
    for (const line of lines) {
      const { id, variant_id: variantId, counted_qty_milli: countedMilli } = line;
      requireWhole(!line.isFractional, countedMilli, 'Jumlah hitung harus bilangan bulat untuk satuan ini', id);
      const at = String(line.counted_at);
      // Another phone may have posted it, and somebody who hadn't heard of that may have gone on counting.
      const movementId = movementIdOf(`${id}|${at}`, 'COUNT');
      if (hasRow(database, 'stock_movements', movementId)) continue;
      const balanceMilli = countedMilli + line.away_qty_milli;
      // The clock has been put right since. What moved after the count can't be told by its time: the difference of then holds.
      const wasAhead = at > nowIso();
      const foundMilli = wasAhead
        ? countedMilli - line.system_qty_milli
        : balanceMilli - stockAt(database, variantId, locationId, at, taken).bookMilli;
      recordStockMovement(database, {
        id: movementId,
        variantId,
        locationId,
        type: 'OPNAME',
        qtyMilli: foundMilli,
        refType: 'opname',
        refId: opnameId,
        reason: line.reason ?? `Selisih stock opname ${number}`,
        userId: session.userId,
        ...(!wasAhead && { at, balanceMilli }),
      });
      if (foundMilli !== 0) adjusted++;
      const system_qty_milli = countedMilli - foundMilli;
      // What has come from other devices since the count was saved.
      if (system_qty_milli !== line.system_qty_milli) {
        updateWhere(database, 'stock_opname_items', { system_qty_milli }, 'id = ?', [id]);
      }
    }
    updateWhere(database, 'stock_opnames', { status: 'POSTED', posted_at: nowIso() }, 'id = ?', [opnameId]);
    const result = { counted: lines.length, adjusted };
    writeAuditLog(database, session.userId, 'POST', 'stock_opnames', {
      entityId: opnameId,
      after: { number, ...result },
    });
    return result;
  });
}

interface CountedLine extends OpnameLine {
  counted_qty_milli: number;
  isFractional: boolean;
}

const countedLines = (database: AppDatabase, opnameId: string): CountedLine[] =>
  database.selectAll(
    `SELECT x.*, u.fractional IS 1 AS isFractional
     FROM stock_opname_items x
       JOIN item_variants v ON v.id = x.variant_id
       JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
     WHERE x.opname_id = ? AND x.counted_qty_milli IS NOT NULL ORDER BY x.rowid`,
    [opnameId],
  );

/** A count that may still change. */
function requireDraftOpname(context: RequestContext, opnameId: string): Row<'stock_opnames'> {
  const opname = findRow(context.database, 'stock_opnames', opnameId) ?? fail(notFoundError('Stok opname'));
  requireOwnOutletDocument(context, opname.location_id);
  if (opname.status !== 'DRAFT') {
    throw invalidError('Stok opname ini sudah selesai atau dibatalkan dan tidak bisa diubah');
  }
  return opname;
}
