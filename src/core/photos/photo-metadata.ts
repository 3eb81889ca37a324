import { concatBytes } from '@noble/hashes/utils.js';

/**
 * The same picture without what tells where, when and with what it was taken. Only its rotation stays. What isn't a
 * sound JPEG or PNG comes back unchanged.
 */
export function stripPhotoMetadata(photo: Uint8Array): Uint8Array {
  if (photo.length >= 4 && startsWith(photo, 0xff, 0xd8)) return stripJpeg(photo) ?? photo;
  if (photo.length >= 9 && startsWith(photo, 0x89, 0x50, 0x4e, 0x47)) return stripPng(photo) ?? photo;
  return photo;
}

const startsWith = (bytes: Uint8Array, ...start: number[]): boolean =>
  start.every((byte, index) => bytes[index] === byte);

const viewOf = (bytes: Uint8Array): DataView => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

const jpegMarkers = { fill: 0xff, endOfImage: 0xd9, startOfScan: 0xda, app1: 0xe1, app13: 0xed, comment: 0xfe };

function stripJpeg(photo: Uint8Array): Uint8Array | null {
  const view = viewOf(photo);
  const kept = [photo.subarray(0, 2)];
  let exifPlace: number | undefined;
  let orientation: number | null = null;
  let at = 2;
  while (at + 4 <= photo.length) {
    if (photo[at] !== 0xff) return null;
    const marker = photo[at + 1];
    if (marker === jpegMarkers.fill) {
      at += 1;
      continue;
    }
    if (marker === jpegMarkers.endOfImage || marker === jpegMarkers.startOfScan) {
      kept.push(photo.subarray(at));
      if (exifPlace !== undefined && orientation !== null && orientation !== 1) {
        kept.splice(exifPlace, 0, orientationOnlyExif(orientation));
      }
      return concatBytes(...kept);
    }
    const end = at + 2 + view.getUint16(at + 2);
    if (end < at + 4 || end > photo.length) return null;
    if (marker === jpegMarkers.app1) {
      exifPlace ??= kept.length;
      orientation ??= readExifOrientation(photo.subarray(at + 4, end));
    } else if (marker !== jpegMarkers.app13 && marker !== jpegMarkers.comment) {
      kept.push(photo.subarray(at, end));
    }
    at = end;
  }
  return null;
}

const orientationTag = 0x0112;

/** From 1 (upright) to 8, or null when the segment doesn't say. */
function readExifOrientation(segment: Uint8Array): number | null {
  if (segment.length < 14 || !startsWith(segment, 0x45, 0x78, 0x69, 0x66)) return null;
  const tiff = viewOf(segment.subarray(6));
  const isLittleEndian = tiff.getUint8(0) === 0x49;
  /** What would lie beyond the segment reads as 0, which means nothing in any place looked at. */
  const readShort = (at: number) => (at + 2 <= tiff.byteLength ? tiff.getUint16(at, isLittleEndian) : 0);
  const directory = tiff.getUint32(4, isLittleEndian);
  if (directory < 8) return null;
  const end = directory + 2 + 12 * readShort(directory);
  for (let entry = directory + 2; entry < end; entry += 12) {
    if (readShort(entry) !== orientationTag) continue;
    const orientation = readShort(entry + 8);
    return orientation >= 1 && orientation <= 8 ? orientation : null;
  }
  return null;
}

/** A whole APP1 segment: "Exif", then a big-endian directory with this one entry. */
const orientationOnlyExif = (orientation: number): Uint8Array =>
  // biome-ignore format: one part of the segment a line
  new Uint8Array([
    0xff, 0xe1, 0, 34,
    0x45, 0x78, 0x69, 0x66, 0, 0,
    0x4d, 0x4d, 0, 42, 0, 0, 0, 8,
    0, 1,
    0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0,
    0, 0, 0, 0,
  ]);

const pngMetadata: readonly string[] = ['eXIf', 'tEXt', 'zTXt', 'iTXt', 'tIME'];

function stripPng(photo: Uint8Array): Uint8Array | null {
  const view = viewOf(photo);
  const kept = [photo.subarray(0, 8)];
  let at = 8;
  while (at + 12 <= photo.length) {
    const end = at + 12 + view.getUint32(at);
    if (end > photo.length) return null;
    const type = String.fromCharCode(...photo.subarray(at + 4, at + 8));
    if (!pngMetadata.includes(type)) kept.push(photo.subarray(at, end));
    if (type === 'IEND') return concatBytes(...kept);
    at = end;
  }
  return null;
}
