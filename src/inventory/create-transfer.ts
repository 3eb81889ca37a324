import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError, validationError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { requireActiveLocation } from '../store/outlet-row.ts';
import { unitCostAt } from './ledger.ts';
import { findMovedGoods, requireMovable } from './moved-goods.ts';
import { requireDestination } from './transfer-records.ts';
import { requireWhole } from './whole-units.ts';

interface NewTransfer {
  toId: string;
  lines: readonly NewTransferLine[];
  note: string;
}

interface NewTransferLine {
  variantId: string;
  qtyMilli: number;
}

/** Writes down what shall go from here to another outlet. The goods stay where they are until it is sent. */
export function createStockTransfer(context: RequestContext, transfer: NewTransfer): { id: string; number: string } {
  const { database, session } = context;
  const { toId } = transfer;
  return runInTransaction(database, () => {
    const fromId = currentLocationId(database);
    if (fromId === toId) throw invalidError('Lokasi asal dan tujuan harus berbeda', 'toId');
    requireActiveLocation(database, fromId);
    requireDestination(database, toId);
    const note = trimOrNull(transfer.note);
    if (note && note.length > 300) throw validationError('Maksimal 300 karakter', 'note');
    const lines = mergeLines(database, transfer.lines);

    const id = uuidV7();
    const now = nowIso();
    const number = nextDocumentNumber(database, 'TRF');
    insertRow(database, 'stock_transfers', {
      id,
      number,
      from_location_id: fromId,
      to_location_id: toId,
      note,
      user_id: session.userId,
      created_at: now,
      updated_at: now,
    });
    for (const [variantId, qtyMilli] of lines) {
      insertRow(database, 'stock_transfer_items', {
        id: uuidV7(),
        transfer_id: id,
        variant_id: variantId,
        qty_milli: qtyMilli,
        unit_cost: unitCostAt(database, variantId, fromId),
      });
    }
    writeAuditLog(database, session.userId, 'CREATE', 'stock_transfers', {
      entityId: id,
      after: { number, from: fromId, to: toId, lines: transfer.lines.length },
    });
    return { id, number };
  });
}

/** How much of each variant, in the order in which they were named. */
function mergeLines(database: AppDatabase, lines: readonly NewTransferLine[]): Map<string, number> {
  if (lines.length === 0) throw validationError('Tambahkan minimal satu barang');
  const merged = new Map<string, number>();
  for (const { variantId, qtyMilli } of lines) {
    if (qtyMilli <= 0) throw validationError('Jumlah harus lebih dari 0');
    merged.set(variantId, (merged.get(variantId) ?? 0) + qtyMilli);
  }
  for (const [variantId, qtyMilli] of merged) {
    const goods = findMovedGoods(database, variantId);
    const { name, isStocked, isUndivided } = goods;
    if (!isStocked) throw invalidError(`"${name}" bukan barang yang dilacak stoknya`);
    requireWhole(isUndivided, qtyMilli, `Jumlah "${name}" harus bilangan bulat`, `quantities.${variantId}`);
    requireMovable(goods);
  }
  return merged;
}
