import type { BackupFiles, BackupWriter } from '../platform/backup-files.ts';

/** A device's folder of backups in memory. */
export class MemoryBackupFiles implements BackupFiles {
  readonly files = new Map<string, Blob>();

  async list() {
    return Array.from(this.files, ([name, { size }]) => ({ name, bytes: size }));
  }

  async create(name: string): Promise<BackupWriter> {
    const pieces: Uint8Array<ArrayBuffer>[] = [];
    return {
      write: async (piece) => void pieces.push(piece),
      close: async () => void this.files.set(name, new Blob(pieces)),
      abort: async () => undefined,
    };
  }

  async open(name: string) {
    return this.files.get(name) ?? null;
  }

  async remove(name: string) {
    this.files.delete(name);
  }
}
