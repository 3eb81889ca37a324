import type { AppDatabase } from '../core/database/database.ts';
import { AppError, fail, invalidError, notFoundError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { Row } from '../core/schema/contract.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { requireOutletRow } from '../store/outlet-row.ts';
import { findMovedGoods, type MovedGoods } from './moved-goods.ts';

const statusLabels = { DRAFT: 'Draf', SENT: 'Dikirim', RECEIVED: 'Diterima', CANCELLED: 'Dibatalkan' } as const;

type TransferStatus = keyof typeof statusLabels;

/** A newer device may send a status that this one doesn't know yet; it shows as it is. */
export const transferStatusLabel = (status: string): string => statusLabels[status as TransferStatus] ?? status;

/** A transfer, for what can only be done with one of this status. */
export function getStockTransfer(
  database: AppDatabase,
  transferId: string,
  required?: TransferStatus,
): Row<'stock_transfers'> {
  const transfer =
    database.selectOne<Row<'stock_transfers'>>('SELECT * FROM stock_transfers WHERE id = ?', [transferId]) ??
    fail(notFoundError('Transfer stok'));
  const { number, status } = transfer;
  if (required !== undefined && status !== required) {
    throw invalidError(`Transfer ${number} berstatus ${transferStatusLabel(status).toLowerCase()}`);
  }
  return transfer;
}

export interface TransferLine extends Row<'stock_transfer_items'> {
  goods: MovedGoods;
}

export const transferLines = (database: AppDatabase, transferId: string): TransferLine[] =>
  database
    .selectAll<Row<'stock_transfer_items'>>('SELECT * FROM stock_transfer_items WHERE transfer_id = ? ORDER BY id', [
      transferId,
    ])
    .map((line) => ({ ...line, goods: findMovedGoods(database, line.variant_id) }));

/** Where devices share a store, each moves the stock of its own outlet only. */
export function requireBranchDevice(database: AppDatabase, locationId: string, action: string): void {
  if (!syncEnabled(loadSyncSettings(database)) || currentLocationId(database) === locationId) return;
  const { name } = requireOutletRow(database, locationId);
  throw new AppError('WRONG_LOCATION', `${action} dilakukan di perangkat cabang "${name}" (sinkronisasi aktif).`);
}
