import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { currentLocationId, deviceLocationId, deviceOutletIdOrNull } from '../core/location.ts';
import { hasMultipleStores, isOpenStore, type LocationRecord, openStores } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { loadSyncSettings, syncDeviceCode, syncEnabled, updateSyncSettings } from '../core/sync-settings.ts';
import { signOut } from '../staff/sign-in.ts';
import { registerAgain } from '../sync/registration.ts';
import { requireActiveLocation } from './outlet-row.ts';

/** True until somebody has said in which of the store's outlets this device stands, and whenever that is gone. */
export function needsBranchChoice(database: AppDatabase): boolean {
  const sync = loadSyncSettings(database);
  const isFirst = syncEnabled(sync) && !sync.branchChosen && hasMultipleStores(database);
  return isFirst || hasLostOutlet(database);
}

/** Whether the device stands in what is no shop any more, with nothing left to close there. */
export function hasLostOutlet(database: AppDatabase): boolean {
  const isSomewhere = isOpenStore(database, deviceOutletIdOrNull(database));
  return !isSomewhere && openStores(database).length > 0 && !hasOpenShiftsOfDevice(database);
}

/** The device's outlet while it is closed, but not for good: opened again, it has its device back. */
export const pausedOutletName = (database: AppDatabase): string | null =>
  database.selectOne<{ name: string }>(
    `SELECT name FROM locations
     WHERE id = ? AND type = 'STORE' AND active = 0 AND archived_at IS NULL AND deleted_at IS NULL`,
    [deviceOutletIdOrNull(database)],
  )?.name ?? null;

export interface OpenStore extends LocationRecord {
  /** Where the device has stood until now; none of them for one that has just joined. */
  isDevice: boolean;
}

export function listOpenStores({ database }: AppServices): OpenStore[] {
  const present = deviceLocationId(database);
  return openStores(database).map((store) => ({ ...store, isDevice: store.id === present }));
}

/** For who stands before a device without an outlet, signed in or not. Otherwise only the owner moves it. */
export function chooseDeviceOutlet(services: AppServices, locationId: string): void {
  if (!needsBranchChoice(services.database)) {
    throw invalidError('Cabang HP ini sudah dipilih. Pemilik bisa memindahkannya di Pengaturan → Cabang.');
  }
  applyDeviceOutletMove(services, locationId);
}

export const moveDeviceOutlet = ({ services }: RequestContext, locationId: string): void =>
  applyDeviceOutletMove(services, locationId);

function applyDeviceOutletMove(services: AppServices, locationId: string): void {
  const { database, session } = services;
  requireActiveLocation(database, locationId);
  const before = currentLocationId(database);
  const isMove = locationId !== before;
  if (isMove && hasOpenShiftsOfDevice(database)) {
    throw invalidError('Tutup semua shift yang masih terbuka sebelum memindahkan lokasi perangkat.');
  }
  runInTransaction(database, () => {
    updateSyncSettings(database, { locationId, branchChosen: true });
    writeAuditLog(database, session?.userId ?? null, 'UPDATE', 'settings', {
      entityId: 'sync.locationId',
      before: { locationId: before },
      after: { locationId },
    });
  });
  // The server hears of it now, or with the app's next version. Nobody waits for that.
  if (syncDeviceCode(database) !== null) void registerAgain(services).catch(() => undefined);
  // People may have other rights there, or none.
  if (isMove) signOut(services);
}

/** Shifts carry the code of their device in their numbers. */
function hasOpenShiftsOfDevice(database: AppDatabase): boolean {
  const deviceCode = syncDeviceCode(database);
  return database
    .selectAll<{ number: string }>(`SELECT number FROM shifts WHERE status = 'OPEN' AND ${isCashierShiftSql}`)
    .some(({ number }) => deviceCode === null || number.split('-').includes(deviceCode));
}
