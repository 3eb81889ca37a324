export interface BackupFile {
  name: string;
  bytes: number;
}

/** Receives a file piece by piece. It is there under its name once it is closed, and not before. */
export interface BackupWriter {
  write(piece: Uint8Array<ArrayBuffer>): Promise<void>;
  close(): Promise<void>;
  abort(): Promise<void>;
}

/** The folder of finished backups, in the same private storage as the database. They are packed while they are written. */
export interface BackupFiles {
  list(): Promise<BackupFile[]>;
  /** Takes the place of a file that has the same name. */
  create(name: string): Promise<BackupWriter>;
  /** Null when there is no such file. */
  open(name: string): Promise<Blob | null>;
  remove(name: string): Promise<void>;
  /** Throws a `QuotaExceededError` where the device hasn't room for so much. Nobody may be writing a backup. */
  requireRoom(bytes: number): Promise<void>;
}
