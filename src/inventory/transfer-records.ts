import { hasPermission } from '../core/access.ts';
import type { Permission } from '../core/config/roles.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasTable } from '../core/database/rows.ts';
import { AppError, fail, invalidError, notFoundError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import { isOpenStore, type LocationRecord, openStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { requireActiveLocation, requireOutletRow } from '../store/outlet-row.ts';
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
  const transfer = findRow(database, 'stock_transfers', transferId) ?? fail(notFoundError('Transfer stok'));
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

/** Where goods can go from here: to outlets with a device that can take them in. */
export const transferDestinations = (database: AppDatabase): LocationRecord[] =>
  openStores(database).filter(({ id }) => id !== currentLocationId(database));

export function requireDestination(database: AppDatabase, locationId: string): Row<'locations'> {
  const outlet = requireActiveLocation(database, locationId);
  if (!isOpenStore(database, locationId)) {
    throw invalidError(`Di "${outlet.name}" tidak ada HP yang bisa menerima barang. Kirim ke cabang lain.`, 'toId');
  }
  return outlet;
}

export const hasOpenTransfers = (database: AppDatabase): boolean =>
  hasTable(database, 'stock_transfers') &&
  database.selectOne(
    "SELECT 1 FROM stock_transfers WHERE status IN ('DRAFT', 'SENT') AND ? IN (from_location_id, to_location_id) LIMIT 1",
    [currentLocationId(database)],
  ) !== null;

/** Who takes goods in: whoever sends them, and whoever could book them in by hand. */
export const arrivalRights: readonly Permission[] = ['branches.manage', 'inventory.adjust'];

/**
 * Where devices share a store, each moves the stock of its own outlet only. Whoever doesn't manage the outlets never moves
 * that of another.
 */
export function requireBranchDevice(context: RequestContext, locationId: string, action: string): void {
  const { database } = context;
  if (currentLocationId(database) === locationId) return;
  const isShared = syncEnabled(loadSyncSettings(database));
  if (!isShared && hasPermission(context, 'branches.manage')) return;
  const { name } = requireOutletRow(database, locationId);
  const reason = isShared ? ' (sinkronisasi aktif)' : '';
  throw new AppError('WRONG_LOCATION', `${action} dilakukan di perangkat cabang "${name}"${reason}.`);
}
