import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { Row } from '../core/schema/contract.ts';
import { sumOf } from '../core/sum-of.ts';
import { qtyMilliPlainText, recordStockMovement, type StockMovementRequest } from '../inventory/ledger.ts';
import type { GoodsReceiptLotInput } from './goods-receipt-input.ts';

interface ReceivedLine {
  label: string;
  receiptItemId: string;
  receiptNumber: string;
  lots: readonly GoodsReceiptLotInput[] | null;
  /** What all of the line's good pieces would be as one movement. */
  movement: StockMovementRequest & { at: string };
}

/** Stocks goods with an expiry date lot by lot. */
export function receiveInLots(database: AppDatabase, line: ReceivedLine): void {
  const { receiptItemId, movement } = line;
  for (const { lotNumber, expiresAt, qtyMilli } of checkedLots(line)) {
    const lotId = addToStockLot(database, movement, lotNumber.trim(), normalizeExpiryDate(expiresAt), qtyMilli);
    insertRow(database, 'goods_receipt_lots', {
      id: uuidV7(),
      receipt_item_id: receiptItemId,
      lot_id: lotId,
      qty_milli: qtyMilli,
      created_at: movement.at,
    });
    recordStockMovement(database, { ...movement, qtyMilli, lotId });
  }
}

/** Goods without a lot number get the receipt's. */
function checkedLots({ label, receiptNumber, lots, movement }: ReceivedLine): readonly GoodsReceiptLotInput[] {
  const entries = (lots ?? []).filter(({ lotNumber, qtyMilli }) => qtyMilli > 0 || lotNumber.trim() !== '');
  if (entries.length === 0) return [{ lotNumber: receiptNumber, expiresAt: null, qtyMilli: movement.qtyMilli }];
  for (const { lotNumber, qtyMilli } of entries) {
    if (lotNumber.trim() === '') throw invalidError(`${label}: nomor lot wajib diisi`);
    if (qtyMilli <= 0) throw invalidError(`${label}: jumlah lot ${lotNumber} harus lebih dari 0`);
  }
  const sum = sumOf(entries.map(({ qtyMilli }) => qtyMilli));
  if (sum !== movement.qtyMilli) {
    const [inLots, good] = [sum, movement.qtyMilli].map(qtyMilliPlainText);
    throw invalidError(`${label}: total jumlah lot (${inLots}) harus sama dengan jumlah baik (${good})`);
  }
  return entries;
}

/** The same number with another expiry date is another lot. */
function addToStockLot(
  database: AppDatabase,
  { variantId, locationId, at }: ReceivedLine['movement'],
  lotNumber: string,
  expiresAt: string | null,
  qtyMilli: number,
): string {
  const lot = database.selectOne<Row<'stock_lots'>>(
    `SELECT * FROM stock_lots WHERE variant_id = ? AND location_id = ? AND lot_number = ? AND expires_at IS ?
     AND deleted_at IS NULL`,
    [variantId, locationId, lotNumber, expiresAt],
  );
  if (lot) {
    const change = { qty_milli: lot.qty_milli + qtyMilli };
    updateWhere(database, 'stock_lots', change, 'id = ?', [lot.id]);
    return lot.id;
  }
  const id = uuidV7();
  insertRow(database, 'stock_lots', {
    id,
    variant_id: variantId,
    location_id: locationId,
    lot_number: lotNumber,
    expires_at: expiresAt,
    qty_milli: qtyMilli,
    created_at: at,
    updated_at: at,
  });
  return id;
}

function normalizeExpiryDate(text: string | null): string | null {
  if (!text) return null;
  const day = text.slice(0, 10);
  if (!/^\d{4}-\d{2}-\d{2}$/.test(day)) throw invalidError('Format tanggal kedaluwarsa tidak valid');
  return day;
}
