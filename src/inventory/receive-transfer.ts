import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError, notFoundError, validationError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { requireActiveLocation } from '../store/outlet-row.ts';
import { movementIdOf } from './document-movements.ts';
import { qtyMilliPlainText, recordStockMovement } from './ledger.ts';
import { getStockTransfer, requireBranchDevice, type TransferLine, transferLines } from './transfer-records.ts';
import { requireWhole } from './whole-units.ts';

/** What becomes of goods that were sent and didn't arrive: written off, or only noted. */
type ShortageMode = 'DAMAGE' | 'NOTE';

/**
 * The goods arrive, at what they cost where they came from. Of lines that aren't named everything has come. Gives the
 * shortages as texts.
 */
export function receiveStockTransfer(
  context: RequestContext,
  transferId: string,
  receivedMilli: ReadonlyMap<string, number>,
  mode: ShortageMode,
): string[] {
  const { database, session } = context;
  if (mode !== 'DAMAGE' && mode !== 'NOTE') throw validationError('Pilihan selisih tidak dikenal');
  return runInTransaction(database, () => {
    const { number, note, to_location_id: toId } = getStockTransfer(database, transferId, 'SENT');
    requireActiveLocation(database, toId);
    requireBranchDevice(context, toId, 'Penerimaan transfer');
    const lines = transferLines(database, transferId);
    for (const id of receivedMilli.keys()) {
      if (!lines.some((line) => line.id === id)) throw notFoundError('Baris transfer');
    }

    const arrival = { transferId, number, locationId: toId, userId: session.userId, at: nowIso(), mode };
    const shortages = lines.flatMap((line) => receiveLine(database, arrival, line, receivedMilli.get(line.id)) ?? []);
    const summary =
      shortages.length > 0
        ? `Selisih terima (${mode === 'DAMAGE' ? 'dicatat rusak/hilang' : 'catatan'}): ${shortages.join('; ')}`
        : null;
    updateWhere(
      database,
      'stock_transfers',
      {
        status: 'RECEIVED',
        received_at: arrival.at,
        note: trimOrNull([note, summary].filter(Boolean).join('\n')),
      },
      'id = ?',
      [transferId],
    );
    writeAuditLog(database, session.userId, 'RECEIVE', 'stock_transfers', {
      entityId: transferId,
      before: { status: 'SENT' },
      after: { status: 'RECEIVED', shortages, mode },
      note: summary,
    });
    return shortages;
  });
}

interface Arrival {
  transferId: string;
  number: string;
  locationId: string;
  userId: string;
  at: string;
  mode: ShortageMode;
}

/** Takes in what came of a line. Gives what is missing, as "Oli kurang 2 pcs". */
function receiveLine(
  database: AppDatabase,
  { transferId, number, mode, ...arrival }: Arrival,
  { id, variant_id: variantId, qty_milli: sentMilli, unit_cost: unitCost, goods }: TransferLine,
  receivedMilli = sentMilli,
): string | null {
  const { name, unitCode, isUndivided } = goods;
  const field = `received.${id}`;
  if (receivedMilli < 0) throw validationError('Jumlah tidak boleh negatif', field);
  if (receivedMilli > sentMilli) throw invalidError(`${name}: jumlah diterima melebihi jumlah dikirim`, field);
  if (receivedMilli !== sentMilli) {
    requireWhole(isUndivided, receivedMilli, `${name}: jumlah diterima harus bilangan bulat`, field);
  }

  const movement = { ...arrival, variantId, refType: 'transfer', refId: transferId } as const;
  const missingMilli = sentMilli - receivedMilli;
  const incomingMilli = mode === 'DAMAGE' ? sentMilli : receivedMilli;
  if (incomingMilli > 0) {
    recordStockMovement(database, {
      ...movement,
      id: movementIdOf(id, 'ARRIVE'),
      type: 'TRANSFER_IN',
      qtyMilli: incomingMilli,
      unitCost,
      reason: `Terima transfer ${number}`,
    });
  }
  if (mode === 'DAMAGE' && missingMilli > 0) {
    recordStockMovement(database, {
      ...movement,
      id: movementIdOf(id, 'WRITE_OFF'),
      type: 'DAMAGE',
      qtyMilli: -missingMilli,
      reason: `Selisih terima transfer ${number} (rusak/hilang)`,
    });
  }
  updateWhere(database, 'stock_transfer_items', { received_qty_milli: receivedMilli }, 'id = ?', [id]);
  return missingMilli > 0 ? `${name} kurang ${qtyMilliPlainText(missingMilli)} ${unitCode ?? ''}`.trim() : null;
}
