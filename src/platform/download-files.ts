/** A folder for what is being downloaded. The browser may empty it when it needs the space. */
export interface DownloadFiles {
  names(): Promise<string[]>;
  /** Null when there is no such file. */
  open(name: string): Promise<Blob | null>;
  /** Writes on from a place in the file; what stood behind it is gone. The file has the new part once it is closed. */
  writeFrom(name: string, place: number): Promise<OpenDownload>;
  /** Takes the place of a file that has the new name already. */
  rename(name: string, newName: string): Promise<void>;
  remove(name: string): Promise<void>;
}

interface OpenDownload {
  write(piece: Uint8Array<ArrayBuffer>): Promise<void>;
  close(): Promise<void>;
}
