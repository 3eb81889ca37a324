import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, errorText, hasCode } from '../core/errors.ts';
import type { Progress } from '../core/long-work.ts';
import { markRolesCurrent } from '../core/role-upgrades.ts';
import type { AppServices } from '../core/services.ts';
import { hasBusinessProfile } from '../core/settings.ts';
import { clearRepull, isJoining, loadSyncSettings, setSyncFlag, updateSyncSettings } from '../core/sync-settings.ts';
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
  serverAccess.saveToken(await enterStore(serverAccess, joinCode));
}

/**
 * Makes this device a further one of a store, with all that the store has, and gives the store's name. What fails leaves
 * nothing of the store behind; a join that was cut short by a dead battery begins anew.
 */
export async function* joinStore(services: AppServices, typedCode: string): AsyncGenerator<Progress, string, void> {
  const { database } = services;
  requireNoStore(database);
  const deviceCode = readDeviceCode(typedCode, 'H2');
  wipeBeforeJoin(database);
  setSyncFlag(database, 'joining', '1');
  try {
    return yield* downloadStore(services, deviceCode);
  } catch (error) {
    wipeBeforeJoin(database);
    setSyncFlag(database, 'joining', '0');
    throw error instanceof AppError
      ? error
      : new AppError('JOIN_FAILED', `Gagal bergabung ke toko: ${errorText(error)}`);
  }
}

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
  if (hasBusinessProfile(database) && !isJoining(database)) {
    throw new AppError('ALREADY_SETUP', 'Aplikasi sudah dikonfigurasi');
  }
}

async function* downloadStore(services: AppServices, typedCode: string): AsyncGenerator<Progress, string, void> {
  const { database } = services;
  yield { done: 0, total: 0, text: 'Mendaftarkan perangkat…' };
  const card = { deviceCode: typedCode, deviceName: services.device.model, role: 'POS', locationId: null };
  const { storeId, deviceId, deviceCode = typedCode } = await registerDevice(services, card);
  updateSyncSettings(database, { ...card, deviceCode, storeId, deviceId });

  const received = yield* pullEverything(services);
  const store = database.selectOne<{ name: string }>('SELECT name FROM business_profile ORDER BY created_at');
  if (!store) {
    throw new AppError('NO_STORE_DATA', 'Belum ada data toko di server; buat toko di perangkat utama dulu.');
  }

  yield { done: 0, total: 0, text: 'Menyelesaikan…' };
  runInTransaction(database, () => {
    const locationId = defaultLocationId(database);
    updateSyncSettings(database, { enabled: true, locationId, joined: true });
    clearOutbox(database);
    clearRepull(database);
    // What older stores get once, this one has had: whatever its owner took away again stays away.
    markRolesCurrent(database);
    setSyncFlag(database, 'enabled', '1');
    writeAuditLog(database, null, 'JOIN_STORE', 'sync', {
      entityId: deviceId,
      after: { deviceCode, role: card.role, locationId, received },
    });
    setSyncFlag(database, 'joining', '0');
  });
  // Where the device stands is only a note to the server.
  if (loadSyncSettings(database).locationId !== null) await registerAgain(services).catch(() => undefined);
  return store.name;
}

const mostFailures = 5;

/** A phone that changes networks on the way goes on where it was. Gives how many rows came. */
async function* pullEverything(services: AppServices): AsyncGenerator<Progress, number, void> {
  let received = 0;
  let failures = 0;
  for (let hasMore = true; hasMore; ) {
    try {
      const pulling = pullChanges(services, received);
      let step = await pulling.next();
      for (; !step.done; step = await pulling.next()) {
        received = step.value.done;
        failures = 0;
        yield step.value;
      }
      hasMore = step.value.hasMore;
    } catch (error) {
      failures++;
      if (failures === mostFailures || !hasCode(error, 'SYNC_UNREACHABLE')) throw error;
      await new Promise((resolve) => setTimeout(resolve, 1000));
    }
  }
  return received;
}

/**
 * Empties everything that devices of a store share. What belongs to this device stays, such as its printer and its
 * token: for the server it is still the same one.
 */
function wipeBeforeJoin(database: AppDatabase): void {
  // Inside a transaction this would do nothing.
  database.execute('PRAGMA foreign_keys = OFF');
  try {
    runInTransaction(database, () => {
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
        DELETE FROM sync_row_extras;`);
      clearOutbox(database);
      setSyncFlag(database, 'enabled', '0');
      setSyncFlag(database, 'applying', '0');
    });
  } finally {
    database.execute('PRAGMA foreign_keys = ON');
  }
}
