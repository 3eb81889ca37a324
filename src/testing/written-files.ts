import { crc32 } from 'node:zlib';
import type { FileWork } from '../core/files/rows.ts';

export function writtenBytes(work: FileWork): Buffer {
  for (;;) {
    const step = work.next();
    if (step.done) return Buffer.concat(step.value);
  }
}

/** An archive's texts by name, read as other programs do it: from the directory at its end. */
export function readZip(work: FileWork): Map<string, string> {
  const file = writtenBytes(work);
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
    const data = header.subarray(start, start + entry.readUInt32LE(20));
    const isWhole = header.readUInt32LE(0) === 0x04034b50 && header.toString('utf8', 30, start) === name;
    if (!isWhole || crc32(data) !== entry.readUInt32LE(16)) throw new Error(`${name} is damaged`);
    entries.set(name, data.toString());
    place += nameEnd;
  }
  if (place !== end) throw new Error('the directory has a wrong length');
  return entries;
}
