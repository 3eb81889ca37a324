import { AppDatabase } from '../../core/database/database.ts';
import { schemaNoteKey } from '../../core/database/indexes-and-triggers.ts';
import { openDatabase } from '../../core/database/open.ts';
import { hasTable, insertRow, quoted } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { raiseCounter } from '../../core/numbers.ts';
import type { Row } from '../../core/schema/contract.ts';
import { accessRecordKey } from '../../core/server-access.ts';
import type { AppServices } from '../../core/services.ts';
import { deleteMeta, readMeta, writeMeta } from '../../core/settings.ts';
import {
  clearRepull,
  loadSyncSettings,
  readSyncFlag,
  setSyncFlag,
  syncEnabled,
  updateSyncSettings,
} from '../../core/sync-settings.ts';
import { nowIso } from '../../core/time.ts';
import type { StoreFile } from '../../platform/store-file.ts';
import { replaceOwnerPin } from '../../staff/forgotten-pin.ts';
import { nothingHeard } from '../../sync/exchanged-rows.ts';
import { clearOutbox, enqueueAllTables, isSendingAll } from '../../sync/outbox.ts';
import { notePartChanges } from '../../sync/part-changes.ts';
import { madeByKey, sentBackupKey } from './make-backup.ts';

/** The store that a backup takes the place of; null where it can't be read any more. */
export type ReplacedStore = Pick<AppServices, 'database' | 'device'> | null;

/** What an owner who has forgotten theirs signs in with from now on. */
export interface OwnerPinHash {
  ownerId: string;
  pinHash: string;
}

/** Makes the copy, which is a checked backup, a store with which this device can go on. Throws when it can't be opened. */
export function adoptBackup(
  storeFile: StoreFile,
  contract: AppDatabase['contract'],
  replaced: ReplacedStore,
  newPin: OwnerPinHash | null,
  isFromElsewhere: boolean,
): void {
  const connection = storeFile.openCopy();
  try {
    dropForeignCode(connection);
    const copy = openDatabase(storeFile.sqlite, connection, contract);
    runInTransaction(copy, () => {
      takeIdentity(copy, replaced, isFromElsewhere);
      if (newPin) takeNewPin(copy, newPin);
    });
    copy.close();
  } finally {
    // Does nothing where the copy has been closed.
    connection.close();
  }
}

/** Other phones hear of it when this one comes back to them: no trigger of the copy notes what is changed there. */
function takeNewPin(copy: AppDatabase, { ownerId, pinHash }: OwnerPinHash): void {
  replaceOwnerPin(copy, ownerId, pinHash, 'PIN baru saat memulihkan backup');
  // Stores of 0.2.8 get that table only at their next start.
  if (hasTable(copy, 'part_changes')) notePartChanges(copy, 'users', ownerId, { pin_hash: nowIso() });
}

/**
 * Anybody may have made the file, and a trigger in it could change the staff's rights at the next sale. The next start
 * makes all of the app's own again.
 */
function dropForeignCode(connection: ReturnType<StoreFile['openCopy']>): void {
  const found = connection.selectArrays("SELECT type, name FROM sqlite_schema WHERE type IN ('trigger', 'view')");
  for (const [type, name] of found) connection.exec(`DROP ${type} IF EXISTS ${quoted(String(name))}`);
  connection.exec(`DELETE FROM mobile_meta WHERE key = '${schemaNoteKey}'`);
}

/** What tells this device from others, towards the server and in document numbers. */
function takeIdentity(copy: AppDatabase, replaced: ReplacedStore, isFromElsewhere: boolean): void {
  const own = replaced && isFromThisDevice(copy, replaced) ? replaced.database : null;
  takeSetting(copy, 'device', replaced?.database ?? null);
  takeSetting(copy, accessRecordKey, own);
  if (own) takeSetting(copy, 'sync', own);
  else {
    // Others may share these data, though the backup is from before that: the device comes back to them, with a code.
    const storeId = loadSyncSettings(copy).storeId ?? sharedStoreOf(copy, replaced);
    updateSyncSettings(copy, { enabled: false, storeId, deviceCode: null, deviceName: null, ...nothingHeard });
  }
  // The server sends everything once more, and the newer version of each row wins.
  updateSyncSettings(copy, { deviceId: null, cursor: 0, ownMark: null, lastError: null });
  clearRepull(copy);
  const isSyncing = own !== null && readSyncFlag(own, 'enabled') === '1';
  if (!isSyncing) clearOutbox(copy);
  // The server may have lost what both have.
  else if (isSendingAll(own)) enqueueAllTables(copy);
  setSyncFlag(copy, 'enabled', isSyncing ? '1' : '0');
  setSyncFlag(copy, 'applying', '0');
  setSyncFlag(copy, 'joining', '0');
  // Numbers that were given since the backup may stand on paper, or have reached other devices.
  for (const { key, value } of own?.selectAll<Row<'counters'>>('SELECT * FROM counters') ?? []) {
    raiseCounter(copy, key, value);
  }
  // They have gone out since then; no customer shall get them twice.
  copy.execute("DELETE FROM outgoing_messages WHERE status = 'PENDING' OR next_attempt_at IS NOT NULL");
  // What the public map was told last: an outlet that the backup doesn't know as listed is taken off it.
  takeMeta(copy, 'public_profile_push', own);
  // The server may know none of these contacts, or later ones.
  takeMeta(copy, 'contacts_push', null);
  if (own) takeMeta(copy, sentBackupKey, own);
  // With the file that a new phone begins with, its store lies in a second place.
  else if (isFromElsewhere) writeMeta(copy, sentBackupKey, nowIso());
  takeProblemReports(copy, replaced?.database ?? null);
}

/**
 * The maker's team may have told the user to restore a backup, and its next answer comes only to the key that has asked.
 * A new phone, which has no reports of its own, goes on with those of the backup.
 */
function takeProblemReports(copy: AppDatabase, from: AppDatabase | null): void {
  const ofReports = "mobile_meta WHERE key GLOB 'support_*'";
  const own = from?.selectAll<{ key: string; value: string }>(`SELECT key, value FROM ${ofReports}`) ?? [];
  if (own.length === 0) return;
  copy.execute(`DELETE FROM ${ofReports}`);
  for (const { key, value } of own) writeMeta(copy, key, value);
}

function takeSetting(copy: AppDatabase, key: string, from: AppDatabase | null): void {
  const setting = from?.selectOne<Row<'settings'>>('SELECT * FROM settings WHERE key = ?', [key]);
  copy.execute('DELETE FROM settings WHERE key = ?', [key]);
  if (setting) insertRow(copy, 'settings', setting);
}

function takeMeta(copy: AppDatabase, key: string, from: AppDatabase | null): void {
  const value = from && readMeta(from, key);
  deleteMeta(copy, key);
  if (value !== null) writeMeta(copy, key, value);
}

/** The server's id of the store in which the device has shared the same business until now. */
const sharedStoreOf = (copy: AppDatabase, replaced: ReplacedStore): string | null =>
  replaced && isOfSameBusiness(copy, replaced.database) ? loadSyncSettings(replaced.database).storeId : null;

/** Whether this device shares a store, and won't any more once it has restored the copy, which is a checked backup. */
export function leavesSharedStore(
  storeFile: StoreFile,
  contract: AppDatabase['contract'],
  present: NonNullable<ReplacedStore>,
): boolean {
  if (!syncEnabled(loadSyncSettings(present.database))) return false;
  const copy = new AppDatabase(storeFile.sqlite, storeFile.openCopy(), contract);
  try {
    return !isFromThisDevice(copy, present);
  } finally {
    copy.close();
  }
}

/** The same device may have got another store since then. */
const isFromThisDevice = (copy: AppDatabase, { database, device }: NonNullable<ReplacedStore>): boolean =>
  readMeta(copy, madeByKey) === device.id && isOfSameBusiness(copy, database);

function isOfSameBusiness(copy: AppDatabase, database: AppDatabase): boolean {
  const [id, other] = [copy, database].map(
    (store) => store.selectOne<{ id: string }>('SELECT id FROM business_profile ORDER BY created_at LIMIT 1')?.id,
  );
  return id === other;
}
