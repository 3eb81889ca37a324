import { isServerBusy } from '../core/api-client.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction, runWithoutForeignKeys } from '../core/database/transaction.ts';
import { AppError, errorText, hasCode } from '../core/errors.ts';
import { groupThousands } from '../core/formats.ts';
import type { Progress } from '../core/long-work.ts';
import { hasMultipleStores } from '../core/outlets.ts';
import { markRolesCurrent } from '../core/role-upgrades.ts';
import type { AppServices } from '../core/services.ts';
import { hasBusinessProfile } from '../core/settings.ts';
import {
  clearRepull,
  hasStore,
  isJoining,
  loadSyncSettings,
  setSyncFlag,
  updateSyncSettings,
} from '../core/sync-settings.ts';
import { clearOutbox } from '../sync/outbox.ts';
import { pullChanges } from '../sync/pull.ts';
import { defaultLocationId, readDeviceCode, registerAgain, registerDevice } from '../sync/registration.ts';
import { enterStore } from '../sync/server-token.ts';
import { syncedTables } from '../sync/synced-tables.ts';

/** Whether a join has got so far that the store has let this device in. Its code is used up then, and not needed again. */
export const isLetIn = ({ serverAccess }: AppServices): boolean => serverAccess.apiToken() !== null;

/** Shows the store's server a code from one of its devices. */
export async function showJoinCode({ database, serverAccess }: AppServices, joinCode: string): Promise<void> {
  requireNoStore(database);
  const { token, mayRenewOwnerPin } = await enterStore(serverAccess, joinCode);
  serverAccess.saveToken(token, mayRenewOwnerPin);
}

/**
 * Makes this device a further one of a store, with all that the store has, and gives the store's name. A download that
 * was cut short, such as by a dead battery or for want of a connection, goes on where it was. One that fails otherwise
 * leaves nothing of the store behind.
 */
export async function* joinStore(services: AppServices, typedCode: string): AsyncGenerator<Progress, string, void> {
  const { database } = services;
  requireNoStore(database);
  const card = {
    deviceCode: readDeviceCode(typedCode, 'H2'),
    deviceName: services.device.model,
    role: 'POS',
    locationId: null,
  };
  yield { done: 0, total: 0, text: 'Mendaftarkan perangkat…' };
  const registration = await registerDevice(services, card).catch((error) => askForCode(services, error));
  const { storeId, deviceId, deviceCode = card.deviceCode } = registration;
  // A device has another id in another store, and that one's rows aren't those that lie here.
  if (!isJoining(database) || loadSyncSettings(database).deviceId !== deviceId) {
    wipeBeforeJoin(database);
    setSyncFlag(database, 'joining', '1');
  }
  updateSyncSettings(database, { ...card, deviceCode, storeId, deviceId });
  try {
    return yield* downloadStore(services);
  } catch (error) {
    if (hasCode(error, 'JOIN_INTERRUPTED')) throw error;
    wipeBeforeJoin(database);
    setSyncFlag(database, 'joining', '0');
    throw error instanceof AppError
      ? error
      : new AppError('JOIN_FAILED', `Gagal bergabung ke toko: ${errorText(error)}`);
  }
}

/** The store has shut this device out again before it got here, such as with the phone that gave it the code. */
function askForCode({ serverAccess }: AppServices, error: unknown): never {
  if (!hasCode(error, 'UNAUTHENTICATED')) throw error;
  serverAccess.saveToken(null);
  throw new AppError('UNAUTHENTICATED', shutOut, undefined, 'joinCode');
}

const shutOut = 'Toko tidak lagi menerima HP ini. Minta kode baru di HP pemilik: Pengaturan → Sinkronisasi.';

/** For who begins a store after all: neither the rows nor the server's place of the other one may get into it. */
export function forgetJoin(services: AppServices): void {
  const { database, serverAccess } = services;
  if (isJoining(database)) {
    wipeBeforeJoin(database);
    setSyncFlag(database, 'joining', '0');
  }
  if (!hasBusinessProfile(database) && isLetIn(services)) serverAccess.saveToken(null);
}

function requireNoStore(database: AppDatabase): void {
  if (hasStore(database)) {
    throw new AppError('ALREADY_SETUP', 'Aplikasi sudah dikonfigurasi');
  }
}

async function* downloadStore(services: AppServices): AsyncGenerator<Progress, string, void> {
  const { database } = services;
  const received = yield* pullEverything(services);
  const store = database.selectOne<{ name: string }>('SELECT name FROM business_profile ORDER BY created_at');
  if (!store) {
    throw new AppError('NO_STORE_DATA', 'Belum ada data toko di server; buat toko di perangkat utama dulu.');
  }

  yield { done: 0, total: 0, text: 'Menyelesaikan…' };
  runInTransaction(database, () => {
    const { deviceId, deviceCode, role, locationId } = updateSyncSettings(database, {
      enabled: true,
      // Where there are several, somebody says first where it stands.
      locationId: hasMultipleStores(database) ? null : defaultLocationId(database),
      joined: true,
    });
    clearOutbox(database);
    // What older stores get once, this one has had: whatever its owner took away again stays away.
    markRolesCurrent(database);
    setSyncFlag(database, 'enabled', '1');
    writeAuditLog(database, null, 'JOIN_STORE', 'sync', {
      entityId: deviceId,
      after: { deviceCode, role, locationId, received },
    });
    setSyncFlag(database, 'joining', '0');
  });
  // Where the device stands is only a note to the server.
  if (loadSyncSettings(database).locationId !== null) await registerAgain(services).catch(() => undefined);
  return store.name;
}

const patienceMs = 10 * 60_000;
const pauseMs = 3000;
/** No request takes longer. While the phone sleeps it tries nothing, and that doesn't count. */
const longestTryMs = 30_000;

/** Goes on where it was as soon as there is a line again. Gives how many rows came. */
async function* pullEverything(services: AppServices): AsyncGenerator<Progress, number, void> {
  let received = 0;
  let triedMs = 0;
  for (let hasMore = true; hasMore; ) {
    let start = performance.now();
    try {
      const pulling = pullChanges(services, received);
      let step = await pulling.next();
      for (; !step.done; step = await pulling.next()) {
        received = step.value.done;
        triedMs = 0;
        yield step.value;
        start = performance.now();
      }
      hasMore = step.value.hasMore;
    } catch (error) {
      if (!isGap(error)) throw error;
      triedMs += pauseMs + Math.min(performance.now() - start, longestTryMs);
      if (triedMs > patienceMs) throw new AppError('JOIN_INTERRUPTED', interrupted, undefined, 'download');
      const text = `Menunggu koneksi internet… (${groupThousands(received)} data sudah diunduh)`;
      yield { done: received, total: received, text };
      await new Promise((resolve) => setTimeout(resolve, pauseMs));
    }
  }
  return received;
}

const interrupted =
  'Server toko tidak terjangkau selama 10 menit. Cari koneksi yang lebih baik, lalu ketuk "Gabung & unduh data": unduhan dilanjutkan.';

/** Also where a hotspot answers in the server's place, because it wants a login first. */
const isGap = (error: unknown): boolean => hasCode(error, 'SYNC_UNREACHABLE', 'BAD_ANSWER') || isServerBusy(error);

/**
 * Empties everything that devices of a store share. What belongs to this device stays, such as its printer and its
 * token: for the server it is still the same one.
 */
function wipeBeforeJoin(database: AppDatabase): void {
  runWithoutForeignKeys(database, () => {
    // Nobody is to hear of these deletions, and the stock levels go with their movements.
    setSyncFlag(database, 'applying', '1');
    for (const { name, filter } of syncedTables(database).values()) {
      if (!filter) database.execute(`DELETE FROM "${name}"`);
      else {
        database.execute(`DELETE FROM "${name}" WHERE "${filter.column}" IN (SELECT value FROM json_each(?))`, [
          JSON.stringify(filter.values),
        ]);
      }
    }
    database.execute(`
      DELETE FROM settings WHERE key IN ('sync', 'permissions.known', 'serviceOrders.miscVariantId');
      DELETE FROM counters;
      DELETE FROM deleted_rows;
      DELETE FROM part_changes;
      DELETE FROM exchanged_rows;
      DELETE FROM sync_row_extras;`);
    clearOutbox(database);
    clearRepull(database);
    setSyncFlag(database, 'enabled', '0');
    setSyncFlag(database, 'applying', '0');
  });
}
