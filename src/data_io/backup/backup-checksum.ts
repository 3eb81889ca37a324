import { continueCrc } from '../../core/files/zip.ts';
import type { FileSteps } from './store-copy.ts';

/**
 * Before backups were packed, some held the checksum of all their bytes where the header of a database has room to spare.
 * There is 0 in those that are still older, and in a store: SQLite would keep anything else there while the contents go on.
 */
const place = 72;

const bytesAtOnce = 1_000_000;

/** Whether a backup is still as it was written. */
export async function* isAsWritten(backup: Blob): FileSteps<boolean> {
  let written = 0;
  let counted = -1;
  for (let start = 0; start < backup.size; start += bytesAtOnce) {
    const bytes = new Uint8Array(await backup.slice(start, start + bytesAtOnce).arrayBuffer());
    if (start === 0) {
      const field = new DataView(bytes.buffer, place, 4);
      written = field.getUint32(0);
      if (written === 0) return true;
      // As it was while the checksum was counted.
      field.setUint32(0, 0);
    }
    counted = continueCrc(counted, bytes);
    yield { done: start, total: backup.size, text: 'Memeriksa backup' };
  }
  return ~counted >>> 0 === written;
}

/** What a store begins with. */
export const withoutChecksum = (backup: Blob): Blob =>
  new Blob([backup.slice(0, place), new Uint8Array(4), backup.slice(place + 4, backup.size)]);
