import { continueCrc } from '../../core/files/zip.ts';
import type { FileSteps } from './store-copy.ts';

/**
 * SQLite's own checks pass over a price that has become another one. So a backup holds the checksum of all its bytes where
 * the header of a database has room to spare. There is 0 in backups of earlier versions, and in a store: SQLite would keep
 * anything else there while the contents go on.
 */
const place = 72;

const fieldOf = (start: Uint8Array<ArrayBuffer>) => new DataView(start.buffer, start.byteOffset + place, 4);

/** Puts the checksum into the first bytes of a backup; 0 while it is counted. */
export const noteChecksum = (start: Uint8Array<ArrayBuffer>, checksum: number): void =>
  fieldOf(start).setUint32(0, checksum);

const bytesAtOnce = 1_000_000;

/** Whether a backup is still as it was written. */
export async function* isAsWritten(backup: Blob): FileSteps<boolean> {
  let written = 0;
  let counted = -1;
  for (let start = 0; start < backup.size; start += bytesAtOnce) {
    const bytes = new Uint8Array(await backup.slice(start, start + bytesAtOnce).arrayBuffer());
    if (start === 0) {
      written = fieldOf(bytes).getUint32(0);
      if (written === 0) return true;
      noteChecksum(bytes, 0);
    }
    counted = continueCrc(counted, bytes);
    yield { done: start, total: backup.size, text: 'Memeriksa backup' };
  }
  return ~counted >>> 0 === written;
}

/** What a store begins with. */
export async function withoutChecksum(backup: Blob): Promise<Blob> {
  const start = new Uint8Array(await backup.slice(0, place + 4).arrayBuffer());
  noteChecksum(start, 0);
  return new Blob([start, backup.slice(start.length, backup.size)]);
}
