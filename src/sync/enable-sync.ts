import { writeAuditLog } from '../core/audit.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, fail } from '../core/errors.ts';
import type { Progress } from '../core/long-work.ts';
import type { RequestContext } from '../core/request-context.ts';
import {
  loadSyncSettings,
  type SyncSettings,
  setSyncFlag,
  syncEnabled,
  updateSyncSettings,
  wasShared,
} from '../core/sync-settings.ts';
import { nothingHeard } from './exchanged-rows.ts';
import { clearOutbox, enqueueAllTables, finishQueueing } from './outbox.ts';
import { defaultLocationId, readDeviceCode, registerDevice, tellSyncIsOff } from './registration.ts';
import { withServerToken } from './server-token.ts';
import { loadSyncStatus, type SyncStatus } from './sync-run.ts';

const storeHasData =
  'Usaha ini sudah punya data di server dari perangkat lain. Jika dilanjutkan, data HP ini akan DIGABUNG dengan data usaha tersebut — pengguna/peran/satuan bawaan bisa muncul dobel. Untuk HP tambahan, sebaiknya pasang ulang aplikasi lalu pilih "Gabung ke toko yang sudah ada".';

/**
 * Backs the store up to the server from now on, beginning with all that it has. Where other devices have already sent
 * theirs, somebody must allow that the two become one.
 */
export async function* enableSync(
  context: RequestContext,
  typedCode: string,
  mayMerge = false,
): AsyncGenerator<Progress, SyncStatus, void> {
  const { database, session, services } = context;
  const deviceCode = readDeviceCode(typedCode, 'H1');
  const known = loadSyncSettings(database);
  const locationId =
    known.locationId ?? defaultLocationId(database) ?? fail(new AppError('SETUP_REQUIRED', 'Lokasi toko belum diatur'));
  const deviceName = services.device.model;
  const role = 'POS';
  const registration = await withServerToken(
    services,
    () => registerDevice(services, { deviceCode, deviceName, role, locationId }),
    // Who may merge was let in to a store, though the data here may be from before that was shared.
    mayMerge || wasShared(known),
  );

  const { storeId, deviceId, tenantCursor } = registration;
  const isSameDevice = known.deviceId === deviceId;
  const othersHaveData = tenantCursor > 0;
  // A server that went back to a backup may count on from an earlier time than this device has heard of.
  const isPlaceGone = othersHaveData && known.cursor > tenantCursor;
  if ((!isSameDevice || known.cursor < 1) && othersHaveData && !mayMerge) {
    throw new AppError('TENANT_HAS_DATA', storeHasData);
  }
  runInTransaction(database, () => {
    const enabled = updateSyncSettings(database, {
      enabled: true,
      storeId,
      deviceId,
      deviceCode: registration.deviceCode ?? deviceCode,
      deviceName,
      role,
      locationId,
      cursor: isSameDevice && !isPlaceGone ? known.cursor : 0,
      ...nothingHeard,
      lastError: null,
      lastSkipped: 0,
      branchChosen: true,
    });
    writeAuditLog(database, session.userId, 'ENABLE', 'sync', {
      entityId: deviceId,
      before: auditedState(known),
      after: auditedState(enabled),
      note: mayMerge && othersHaveData ? 'Data perangkat digabung ke usaha yang sudah punya data (dikonfirmasi)' : null,
    });
    // From here on the triggers note every change, so that none slips through while the old rows are queued.
    setSyncFlag(database, 'enabled', '1');
    enqueueAllTables(database);
  });
  yield* finishQueueing(database);
  return loadSyncStatus(services);
}

const auditedState = ({ enabled, deviceCode, role }: SyncSettings) => ({ enabled, deviceCode, role });

/** The store stays on this device alone from now on. What was not sent yet goes with all else when sync is on again. */
export async function disableSync({ database, session, services }: RequestContext): Promise<SyncStatus> {
  runInTransaction(database, () => {
    const known = loadSyncSettings(database);
    updateSyncSettings(database, { enabled: false, lastError: null, isOffTold: false });
    writeAuditLog(database, session.userId, 'DISABLE', 'sync', {
      entityId: known.deviceId,
      before: { enabled: syncEnabled(known), deviceCode: known.deviceCode },
    });
    setSyncFlag(database, 'enabled', '0');
    clearOutbox(database);
  });
  await tellSyncIsOff(services);
  return loadSyncStatus(services);
}
