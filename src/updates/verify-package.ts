import { AppError } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import type { DownloadFiles } from '../platform/download-files.ts';
import type { AppInstaller, InstalledAppInfo } from './app-installer.ts';
import { signerWarningText } from './decision.ts';
import type { UpdateFile } from './feed.ts';

/** Refuses a downloaded file that is no newer build of this app. The release may be right and the file in it wrong. */
export async function verifyUpdatePackage(
  { installer, files }: { installer: AppInstaller; files: DownloadFiles },
  installed: InstalledAppInfo,
  content: Blob,
  { name, versionCode }: UpdateFile,
): Promise<void> {
  const facts = await installer.packageFacts(content);
  if (!facts) {
    await files.remove(name);
    throw packageError('File pembaruan tidak bisa dibaca. Silakan unduh ulang.');
  }
  if (facts.package !== appIdentity.appId) throw packageError(`File ini bukan pembaruan ${appIdentity.title}.`);
  if (facts.versionCode !== versionCode) {
    throw packageError('Isi file tidak sesuai info pembaruan. Hubungi penjual.');
  }
  const areSigned = facts.signers.length > 0 && installed.signers.length > 0;
  if (areSigned && !facts.signers.some((signer) => installed.signers.includes(signer))) {
    throw new AppError('UPDATE_SIGNER', signerWarningText);
  }
}

const packageError = (message: string) => new AppError('UPDATE_APK', message);
