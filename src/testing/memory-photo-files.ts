/*
 * Keeps each photo's bytes and time of writing in one map entry, so both come and go together.
 * Arrays are held and handed out without copying.
 */
import { sumOf } from '../core/sum-of.ts';
import type { PhotoFiles } from '../platform/photo-files.ts';

/** A device's photos in memory, by file name. */
export class MemoryPhotoFiles implements PhotoFiles {
  readonly files = new Map<string, { bytes: Uint8Array; writtenAt: Date }>();

  async names() {
    return [...this.files.keys()];
  }

  async totalBytes() {
    return sumOf([...this.files.values()].map(({ bytes }) => bytes.length));
  }

  async writtenAt(name: string) {
    return this.files.get(name)?.writtenAt as Date;
  }

  async read(name: string) {
    return this.files.get(name)?.bytes ?? null;
  }

  /**
   * A second write replaces bytes and time, but the name keeps its place in `names()`.
   */
  async write(name: string, bytes: Uint8Array) {
    this.files.set(name, { bytes, writtenAt: new Date() });
  }

  async remove(name: string) {
    this.files.delete(name);
  }
}
