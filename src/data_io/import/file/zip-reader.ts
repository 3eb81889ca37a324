import { fail, validationError } from '../../../core/errors.ts';
import { continueCrc } from '../../../core/files/zip.ts';

/** Where the data of an entry lies in the archive. */
interface ZipEntry {
  method: number;
  /** Of the data once it is inflated. */
  crc: number;
  start: number;
  end: number;
}

const endRecordSize = 22;
const longestComment = 65_535;

/** Far more than any 5,000 rows need. A few bytes can stand for gigabytes, and a phone has no room for those. */
const mostInflated = 40 * 1024 ** 2;

/** An archive of which only the entries that somebody asks for are inflated, all of them together up to a limit. */
export class ZipReader {
  private readonly entries: ReadonlyMap<string, ZipEntry>;
  private inflatedSize = 0;

  constructor(private readonly bytes: Uint8Array<ArrayBuffer>) {
    this.entries = readZipEntries(bytes);
  }

  get names(): string[] {
    return [...this.entries.keys()];
  }

  /** The entry of this name, whatever its letter case, as text; empty when there is none. */
  async text(path: string): Promise<string> {
    const name = this.entries.has(path)
      ? path
      : this.names.find((candidate) => candidate.toLowerCase() === path.toLowerCase());
    const entry = this.entries.get(name ?? '');
    return entry ? new TextDecoder().decode(await this.read(entry)) : '';
  }

  /** The entry of exactly this name. */
  content(name: string): Promise<Uint8Array<ArrayBuffer>> {
    return this.read(this.entries.get(name) ?? fail(validationError(`${name} tidak ada di file zip`)));
  }

  private async read({ method, crc, start, end }: ZipEntry): Promise<Uint8Array<ArrayBuffer>> {
    const data = this.bytes.subarray(start, end);
    if (method !== 0 && method !== 8) throw validationError('File .xlsx memakai kompresi yang tidak dikenal');
    const content = method === 0 ? data : await this.inflated(data);
    if (~continueCrc(-1, content) >>> 0 !== crc) throw damaged();
    return content;
  }

  private async inflated(data: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
    const pieces: Uint8Array[] = [];
    const size = this.inflatedSize;
    for await (const piece of inflate(data)) {
      this.inflatedSize += piece.length;
      if (this.inflatedSize > mostInflated) {
        throw validationError(
          'Isi file .xlsx terlalu besar. Simpan hanya lembar datanya, atau bagi menjadi beberapa file',
        );
      }
      pieces.push(piece);
    }
    return joined(pieces, this.inflatedSize - size);
  }
}

const damaged = () => validationError('File .xlsx rusak. Simpan ulang dari Excel / Google Sheets, lalu pilih lagi');

function readZipEntries(bytes: Uint8Array): Map<string, ZipEntry> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const hasHeader = (place: number, size: number, signature: number) =>
    place + size <= bytes.length && view.getUint32(place, true) === signature;

  const lowest = Math.max(0, bytes.length - endRecordSize - longestComment);
  let end = bytes.length - endRecordSize;
  while (end >= lowest && !hasHeader(end, endRecordSize, 0x06054b50)) end -= 1;
  if (end < lowest) throw validationError('File .xlsx rusak (bukan zip yang utuh)');

  const entries = new Map<string, ZipEntry>();
  let place = view.getUint32(end + 16, true);
  for (let left = view.getUint16(end + 10, true); left > 0; left -= 1) {
    if (!hasHeader(place, 46, 0x02014b50)) throw validationError('File .xlsx rusak (daftar isi zip)');
    const nameEnd = place + 46 + view.getUint16(place + 28, true);
    const name = new TextDecoder().decode(bytes.subarray(place + 46, nameEnd));
    const header = view.getUint32(place + 42, true);
    if (!hasHeader(header, 30, 0x04034b50)) throw validationError('File .xlsx rusak (isi zip)');
    const start = header + 30 + view.getUint16(header + 26, true) + view.getUint16(header + 28, true);
    const entry = {
      method: view.getUint16(place + 10, true),
      crc: view.getUint32(place + 16, true),
      start,
      end: start + view.getUint32(place + 20, true),
    };
    if (entry.end > bytes.length) throw validationError('File .xlsx terpotong');
    entries.set(name, entry);
    place = nameEnd + view.getUint16(place + 30, true) + view.getUint16(place + 32, true);
  }
  return entries;
}

/** Of so little comes a few megabytes at most, and browsers inflate a piece as a whole before they hand anything on. */
const bytesAtOnce = 4096;

async function* inflate(data: Uint8Array<ArrayBuffer>): AsyncGenerator<Uint8Array> {
  const { writable, readable } = new DecompressionStream('deflate-raw');
  const writer = writable.getWriter();
  const reader = readable.getReader();
  const writeAll = async () => {
    for (let place = 0; place < data.length; place += bytesAtOnce) {
      await writer.write(data.subarray(place, place + bytesAtOnce));
    }
    await writer.close();
  };
  // What is wrong with the data comes out at the reading end as well.
  writeAll().catch(() => undefined);
  try {
    for (;;) {
      const { value, done } = await reader.read().catch(() => {
        throw damaged();
      });
      if (done || !value) return;
      yield value;
    }
  } finally {
    reader.cancel().catch(() => undefined);
  }
}

function joined(pieces: readonly Uint8Array[], size: number): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(size);
  let place = 0;
  for (const piece of pieces) {
    whole.set(piece, place);
    place += piece.length;
  }
  return whole;
}
