import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import { hasMultipleStores, type LocationRecord, listLocations } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { AppServices } from '../core/services.ts';
import { isCashierShiftSql } from '../core/shift-kinds.ts';
import { loadSyncSettings, syncDeviceCode, syncEnabled, updateSyncSettings } from '../core/sync-settings.ts';
import { signOut } from '../staff/sign-in.ts';
import { registerAgain } from '../sync/registration.ts';
import { requireActiveLocation } from './outlet-row.ts';

/** True until somebody has said in which of the store's outlets this device stands. */
export function needsBranchChoice(database: AppDatabase): boolean {
  const sync = loadSyncSettings(database);
  return syncEnabled(sync) && sync.branchChosen !== true && hasMultipleStores(database);
}

/** Where a device can work. */
export const listOpenStores = ({ database }: AppServices): LocationRecord[] =>
  listLocations(database, { activeOnly: true, storesOnly: true });

/** The first choice, for which nobody is signed in yet. Only the owner moves the device afterwards. */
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
