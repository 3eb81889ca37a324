import type { BackupWriter } from '../backup-files.ts';
import { isPacked, NoDatabase } from '../store-file.ts';

/** Packs what is written with gzip, which adds a checksum of all its bytes. */
export function packInto(target: WritableStream<Uint8Array<ArrayBuffer>>): BackupWriter {
  const { writable, readable } = new CompressionStream('gzip');
  const writer = writable.getWriter();
  const packed = readable.pipeTo(target);
  // Whoever writes or closes hears of it too.
  packed.catch(() => undefined);
  return {
    write: (piece) => writer.write(piece),
    async close() {
      await writer.close();
      await packed;
    },
    async abort() {
      await writer.abort().catch(() => undefined);
      await packed.catch(() => undefined);
    },
  };
}

/** The bytes of a database file, packed or not. Throws `NoDatabase` where SQLite couldn't even begin to read them. */
export async function* unpack(file: Blob): AsyncGenerator<Uint8Array<ArrayBuffer>, undefined, void> {
  const packed = await isPacked(file);
  const reader = (packed ? file.stream().pipeThrough(new DecompressionStream('gzip')) : file.stream()).getReader();
  let size = 0;
  try {
    for (;;) {
      const { value } = await reader.read().catch((error) => {
        throw packed ? new NoDatabase(String(error)) : error;
      });
      if (!value) break;
      if (size === 0 && !isDatabaseStart(value)) throw new NoDatabase('header');
      size += value.length;
      yield value as Uint8Array<ArrayBuffer>;
    }
  } finally {
    // Whoever has read enough leaves the rest.
    reader.cancel().catch(() => undefined);
  }
  if (size === 0 || size % 512 !== 0) throw new NoDatabase(`${size} bytes`);
}

const isDatabaseStart = (bytes: Uint8Array): boolean =>
  new TextDecoder().decode(bytes.subarray(0, 16)) === 'SQLite format 3\0';
