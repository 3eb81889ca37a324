import { crc32, inflateRawSync } from 'node:zlib';
import type { FileWork } from '../core/files/rows.ts';
import { finishWork, type LongWork } from '../core/long-work.ts';
import type { FileContent } from '../platform/share.ts';

export function writtenBytes(work: FileWork): Buffer {
  for (;;) {
    const step = work.next();
    if (step.done) return Buffer.concat(step.value);
  }
}

/**
 * An archive's texts by name, read as other programs do it: from the directory at its end. The parts of a workbook in it
 * stand below its name.
 */
export const readZip = async (file: FileContent | LongWork<FileContent>): Promise<Map<string, string>> =>
  unzip(Buffer.concat((await finishWork(file)) as FileContent));

function unzip(file: Buffer): Map<string, string> {
  const end = file.length - 22;
  if (file.readUInt32LE(end) !== 0x06054b50) throw new Error('no directory at the end');
  const entries = new Map<string, string>();
  let place = file.readUInt32LE(end + 16);
  for (let left = file.readUInt16LE(end + 10); left > 0; left--) {
    const entry = file.subarray(place);
    const nameEnd = 46 + entry.readUInt16LE(28);
    const name = entry.toString('utf8', 46, nameEnd);
    const header = file.subarray(entry.readUInt32LE(42));
    const start = 30 + header.readUInt16LE(26);
    const stored = header.subarray(start, start + entry.readUInt32LE(20));
    const data = entry.readUInt16LE(10) === 8 ? inflateRawSync(stored) : stored;
    const hasHeader = header.readUInt32LE(0) === 0x04034b50 && header.toString('utf8', 30, start) === name;
    const isWhole = data.length === entry.readUInt32LE(24) && crc32(data) === entry.readUInt32LE(16);
    if (!hasHeader || !isWhole) throw new Error(`${name} is damaged`);
    if (name.endsWith('.xlsx')) for (const [part, text] of unzip(data)) entries.set(`${name}/${part}`, text);
    else entries.set(name, data.toString());
    place += nameEnd;
  }
  if (place !== end) throw new Error('the directory has a wrong length');
  return entries;
}
