/** A folder of photos on the device, beside the database. */
export interface PhotoFiles {
  names(): Promise<string[]>;
  writtenAt(name: string): Promise<Date>;
  /** What all of them take together. */
  totalBytes(): Promise<number>;
  /** Null when there is no such file. */
  read(name: string): Promise<Uint8Array | null>;
  /** Takes the place of a file that has the same name. */
  write(name: string, bytes: Uint8Array): Promise<void>;
  /** Does nothing when there is no such file. */
  remove(name: string): Promise<void>;
}
