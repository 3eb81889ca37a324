import type { InstalledAppInfo } from './app-installer.ts';
import type { UpdateFeed, UpdateFile } from './feed.ts';
import { compareVersions } from './versions.ts';

/** What the newest release means for this device. */
export interface UpdateDecision {
  /** A forced update takes the place of the app until it is installed. */
  kind: 'forced' | 'optional' | 'none';
  feed: UpdateFeed;
  file: UpdateFile | null;
  /** Why the device would refuse it. */
  signerWarning: string | null;
}

export const signerWarningText =
  'File pembaruan ditandatangani kunci yang berbeda dengan aplikasi di HP ini, jadi Android tidak akan memasangnya. Jangan hapus aplikasi lama (data di HP ikut terhapus). Hubungi penjual untuk mendapatkan file yang benar.';

export function evaluateUpdate(feed: UpdateFeed, installed: InstalledAppInfo): UpdateDecision {
  const { versionName, versionCode, signers } = installed;
  const file = chooseUpdateFile(feed, installed.abis);
  const difference = compareVersions(feed.version, versionName);
  const isNewer = difference > 0 || (difference === 0 && file !== null && versionCode < file.versionCode);
  // A minimum that nothing on offer reaches must not lock the shop.
  if (file === null || !isNewer) return { kind: 'none', feed, file, signerWarning: null };
  const isForced = feed.minVersion !== '' && compareVersions(versionName, feed.minVersion) < 0;
  const { signerSha256 } = feed;
  const isAccepted = signerSha256 === null || signers.length === 0 || signers.includes(signerSha256);
  return {
    kind: isForced ? 'forced' : 'optional',
    feed,
    file,
    signerWarning: isAccepted ? null : signerWarningText,
  };
}

/** The file for the kind of build that the device likes best. */
export function chooseUpdateFile({ files }: UpdateFeed, deviceAbis: readonly string[]): UpdateFile | null {
  for (const abi of [...deviceAbis, 'universal']) {
    const file = files.find((candidate) => candidate.abi === abi);
    if (file) return file;
  }
  return null;
}
