import { sessionHasPermission } from '../../core/access.ts';
import { validatePinFormat } from '../../core/account-checks.ts';
import { requireSupervisorApproval, type SupervisorApproval } from '../../core/approval.ts';
import { AppError, errorText, fail, notFoundError } from '../../core/errors.ts';
import { appIdentity } from '../../core/identity.ts';
import { keptBackups } from '../../core/kept-days.ts';
import { hashPinInBackground } from '../../core/pin.ts';
import { schemaContract } from '../../core/schema/contract.ts';
import type { AppServices } from '../../core/services.ts';
import { hasStore, loadSyncSettings, syncEnabled } from '../../core/sync-settings.ts';
import { isPacked, NoDatabase } from '../../platform/store-file.ts';
import type { Owner } from '../../staff/forgotten-pin.ts';
import { adoptBackup, leavesSharedStore, type OwnerPinHash, type ReplacedStore } from './adopt-backup.ts';
import { isAsWritten, withoutChecksum } from './backup-checksum.ts';
import { backupDatabase } from './backup-database.ts';
import { isBackupName } from './backup-names.ts';
import { type BackupContent, checkBackupFile, damagedText } from './check-backup.ts';
import { isDamage, keepDamagedStore } from './damaged-store.ts';
import { type FileSteps, readingCopy, withStoreCopy } from './store-copy.ts';

/** A backup on this device by its name, or a file from elsewhere. */
export type BackupSource = string | Blob;

/** What restoring needs also where the store can't be opened. */
export type RestoreTools = Pick<AppServices, 'storeFile' | 'backupFiles' | 'startAgain'>;

export interface RestoreQuestion extends BackupContent {
  /** Whether somebody else has to allow it. */
  needsApproval: boolean;
  /** Whether a store is here that it takes the place of. */
  replacesStore: boolean;
  /** Whether this device shares that store through the server. */
  sharesStore: boolean;
  /** Whether it does, and won't any more. */
  leavesSharedStore: boolean;
  /** Those who can be given a new PIN at once. */
  owners: Owner[];
}

/** For an owner who has forgotten theirs. */
interface NewOwnerPin {
  ownerId: string;
  pin: string;
}

/** What its user is asked before a backup is restored; refuses one that can't be. */
export async function* loadRestoreQuestion(services: AppServices, source: BackupSource): FileSteps<RestoreQuestion> {
  const { storeFile, backupFiles } = services;
  const backup = await openBackup(backupFiles, source);
  return yield* withStoreCopy(storeFile, async function* () {
    const content = yield* fillCheckedCopy(storeFile, backup);
    return {
      ...content,
      needsApproval: !mayHandleBackups(services),
      replacesStore: hasStore(services.database),
      sharesStore: syncEnabled(loadSyncSettings(services.database)),
      leavesSharedStore: leavesSharedStore(storeFile, contract, services),
      owners: mayReplaceOwnerPin(services, source) ? content.owners : [],
    };
  });
}

/**
 * Giving a backup away takes an owner's right, and who has the file has the whole store anyway. Those that lie on this
 * device made themselves, and whoever finds it with its store on it must not get in this way.
 */
const mayReplaceOwnerPin = ({ database }: AppServices, source: BackupSource): boolean =>
  typeof source !== 'string' && !hasStore(database);

export async function* readBackupContent(
  { storeFile, backupFiles }: RestoreTools,
  source: BackupSource,
): FileSteps<BackupContent> {
  const backup = await openBackup(backupFiles, source);
  return yield* withStoreCopy(storeFile, () => fillCheckedCopy(storeFile, backup));
}

/** Puts a backup in the place of the store. What the store holds until then becomes a backup itself. */
export async function* restoreBackup(
  services: AppServices,
  source: BackupSource,
  approval: SupervisorApproval | null,
  newPin: NewOwnerPin | null = null,
): FileSteps<void> {
  requireBackupRight(services, approval);
  if (newPin && !mayReplaceOwnerPin(services, source)) {
    throw new AppError('FORBIDDEN', 'PIN pemilik hanya bisa dibuat baru di HP yang masih kosong');
  }
  const pinHash = newPin && {
    ownerId: newPin.ownerId,
    pinHash: await hashPinInBackground(validatePinFormat(newPin.pin)),
  };
  const spared = typeof source === 'string' ? source : null;
  const replaced = yield* keepPresentStore(services, spared);
  const isFromElsewhere = typeof source !== 'string';
  yield* replaceStore(services, await openBackup(services.backupFiles, source), replaced, pinHash, isFromElsewhere);
}

async function* keepPresentStore(services: AppServices, spared: string | null): FileSteps<ReplacedStore> {
  if (!hasStore(services.database)) return services;
  try {
    yield* backupDatabase(services, { kind: 'sebelum-pulihkan', keep: keptBackups.beforeRestore, spared });
    return services;
  } catch (error) {
    // A damaged store is why somebody restores a backup: it must not stand in the way.
    if (!isDamage(error)) throw error;
    await keepDamagedStore(services);
    return null;
  }
}

export function replaceStore(
  tools: RestoreTools,
  backup: Blob,
  replaced: ReplacedStore,
  newPin: OwnerPinHash | null = null,
  isFromElsewhere = false,
): FileSteps<void> {
  const { storeFile } = tools;
  return withStoreCopy(storeFile, async function* () {
    yield* fillCheckedCopy(storeFile, backup);
    // From here on nothing waits, so that no sale is made in a store that is about to go.
    try {
      adoptBackup(storeFile, contract, replaced, newPin, isFromElsewhere);
    } catch (error) {
      throw invalidBackup(errorText(error));
    }
    await goOnWithCopy(tools);
  });
}

export async function goOnWithCopy({ storeFile, startAgain }: RestoreTools): Promise<void> {
  try {
    storeFile.replaceByCopy();
  } finally {
    // With the new store, or with the old one: this run of the app has none any more.
    await startAgain();
  }
}

async function* fillCheckedCopy(storeFile: RestoreTools['storeFile'], backup: Blob): FileSteps<BackupContent> {
  yield { done: 0, total: 1, text: 'Membaca backup' };
  const packed = await isPacked(backup);
  try {
    await storeFile.fillCopy(packed ? backup : withoutChecksum(backup));
  } catch (error) {
    if (!(error instanceof NoDatabase)) throw error;
    throw invalidBackup(packed ? damagedText : 'ini bukan file backup', error.message);
  }
  const { ok, message, details, ...content } = yield* readingCopy(storeFile, contract, checkBackupFile);
  if (!ok) throw invalidBackup(message ?? damagedText, details);
  if (!packed && !(yield* isAsWritten(backup))) throw invalidBackup(damagedText);
  return content;
}

const contract = schemaContract(appIdentity.app);

const invalidBackup = (reason: string, details?: string) =>
  new AppError('RESTORE_INVALID', `Backup tidak bisa dipulihkan: ${reason}`, details);

export async function openBackup(files: RestoreTools['backupFiles'], source: BackupSource): Promise<Blob> {
  if (typeof source !== 'string') return source;
  return (isBackupName(source) ? await files.open(source) : null) ?? fail(notFoundError('File backup'));
}

/** A backup holds all that a store knows. On a device without a store nobody can approve, and nothing can get lost. */
export function requireBackupRight(services: AppServices, approval: SupervisorApproval | null): void {
  if (!mayHandleBackups(services)) requireSupervisorApproval(services, 'backup.manage', approval);
}

export const mayHandleBackups = ({ database, session }: Pick<AppServices, 'database' | 'session'>): boolean =>
  !hasStore(database) || (session !== null && sessionHasPermission(session, 'backup.manage'));
