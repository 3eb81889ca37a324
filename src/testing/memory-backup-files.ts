/*
 * Keeps backups in a map from file name to content, so tests can make, list, open and remove them
 * without a disk. What is written passes through `packInto` first, so sizes and contents are those
 * of the packed file.
 */
import type { BackupFiles, BackupWriter } from '../platform/backup-files.ts';
import { packInto } from '../platform/browser/packed-file.ts';

/** A device's folder of backups in memory. */
export class MemoryBackupFiles implements BackupFiles {
  readonly files = new Map<string, Blob>();
  /**
   * A test can replace this to act as a full device; by default there is room for any size.
   */
  hasRoom: (bytes: number) => boolean = () => true;

  async list() {
    return Array.from(this.files, ([name, { size }]) => ({ name, bytes: size }));
  }

  async create(name: string): Promise<BackupWriter> {
    const pieces: Uint8Array<ArrayBuffer>[] = [];
    return packInto(
      new WritableStream({
        write: (piece) => void pieces.push(piece),
        // The file appears in the map when the stream closes, so an unfinished or aborted backup
        // is not listed. An earlier file of the same name is replaced.
        close: () => void this.files.set(name, new Blob(pieces)),
      }),
    );
  }

  async open(name: string) {
    return this.files.get(name) ?? null;
  }

  async requireRoom(bytes: number) {
    // Uses the error name that browsers give when storage is full, so callers can handle it the
    // same way.
    if (!this.hasRoom(bytes)) throw new DOMException('No space', 'QuotaExceededError');
  }

  async remove(name: string) {
    this.files.delete(name);
  }
}
