import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { explainStorageError } from '../core/database/storage-errors.ts';
import { AppError, errorText, hasCode } from '../core/errors.ts';
import type { DownloadFiles } from '../platform/download-files.ts';
import type { StartDownload } from '../platform/http.ts';
import type { UpdateFile } from './feed.ts';

export interface DownloadTools {
  files: DownloadFiles;
  startDownload: StartDownload;
}

type OnProgress = (received: number, total: number) => void;

const mostFailures = 5;

/** Fetches the file, going on from where an earlier download has stopped, and gives it once it is proved whole. */
export async function downloadUpdateFile(
  tools: DownloadTools,
  address: string,
  file: UpdateFile,
  cancelled: AbortSignal,
  onProgress: OnProgress,
): Promise<Blob> {
  const { files } = tools;
  const { name, size } = file;
  const partName = `${name}.part`;
  const known = await openWholeFile(files, name, file);
  if (known) {
    onProgress(size, size);
    return known;
  }
  for (const other of await files.names()) if (other !== partName) await files.remove(other);

  /** Attempts in a row that came no further. */
  let failures = 0;
  let furthest = 0;
  for (;;) {
    if (cancelled.aborted) throw cancelledError();
    const have = await lengthOfPart(files, partName, size);
    if (have === size) break;
    let lastError: unknown;
    try {
      await continueDownload(tools, address, file, have, cancelled, onProgress);
    } catch (error) {
      if (cancelled.aborted) throw cancelledError();
      lastError = explainStorageError(error);
      // Neither patience nor another connection makes room.
      if (hasCode(lastError, 'STORAGE_FULL')) throw lastError;
    }
    const got = await lengthOfPart(files, partName, size);
    if (got === size) break;
    // Where the server has another file than the release tells of, it would otherwise be fetched for ever.
    failures = got > furthest ? 1 : failures + 1;
    furthest = Math.max(furthest, got);
    if (failures > mostFailures) {
      throw downloadError(
        `Unduhan terputus. Periksa koneksi internet lalu tekan "Coba lagi" — unduhan dilanjutkan dari bagian terakhir. (${errorText(lastError)})`,
      );
    }
    await pause(failures * 2, cancelled);
  }

  if (!(await openWholeFile(files, partName, file))) {
    await files.remove(partName);
    throw new AppError(
      'UPDATE_CHECKSUM',
      'File pembaruan rusak (tidak cocok dengan sidik sha256). File dihapus; silakan unduh ulang.',
    );
  }
  await files.rename(partName, name).catch((error) => {
    throw explainStorageError(error);
  });
  return (await files.open(name)) as Blob;
}

/** One attempt to get the rest. What has come stays, whatever ends it. */
async function continueDownload(
  { files, startDownload }: DownloadTools,
  address: string,
  { name, size }: UpdateFile,
  have: number,
  cancelled: AbortSignal,
  onProgress: OnProgress,
): Promise<void> {
  const partName = `${name}.part`;
  const headers: Record<string, string> = have > 0 ? { Range: `bytes=${have}-` } : {};
  const { status, pieces } = await startDownload(address, { headers, timeoutSeconds: 30, cancelled });
  if (status === 416) {
    await files.remove(partName);
    throw downloadError('Ukuran file di server berbeda');
  }
  if (status !== 200 && status !== 206) throw downloadError(`Server menjawab ${status}`);

  let count = status === 206 ? have : 0;
  onProgress(count, size);
  const part = await files.writeFrom(partName, count);
  try {
    for await (const piece of pieces) {
      if (cancelled.aborted) throw cancelledError();
      await part.write(piece);
      count += piece.length;
      if (count > size) throw downloadError('File lebih besar dari seharusnya');
      onProgress(count, size);
    }
  } catch (error) {
    // Once it couldn't be written it can't be closed either, which tells nobody why.
    await part.close().catch(() => undefined);
    throw error;
  }
  await part.close();
  if (count < size) throw downloadError('Koneksi terputus');
}

/** A part that is longer than the whole is of another file. */
async function lengthOfPart(files: DownloadFiles, partName: string, size: number): Promise<number> {
  const length = (await files.open(partName))?.size ?? 0;
  if (length <= size) return length;
  await files.remove(partName);
  return 0;
}

/** Gives the file under this name if it is the one that the release tells of. */
export async function openWholeFile(files: DownloadFiles, name: string, file: UpdateFile): Promise<Blob | null> {
  const content = await files.open(name);
  return content && (await fileMatchesEntry(content, file)) ? content : null;
}

const fileMatchesEntry = async (content: Blob, { size, sha256: digest }: UpdateFile): Promise<boolean> =>
  content.size === size && (await digestOf(content)) === digest;

const pieceLength = 256 * 1024;

async function digestOf(content: Blob): Promise<string> {
  const hash = sha256.create();
  for (let start = 0; start < content.size; start += pieceLength) {
    const piece = content.slice(start, Math.min(start + pieceLength, content.size));
    hash.update(new Uint8Array(await piece.arrayBuffer()));
  }
  return bytesToHex(hash.digest());
}

const pause = (seconds: number, cancelled: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    setTimeout(resolve, seconds * 1000);
    cancelled.addEventListener('abort', () => resolve());
  });

const downloadError = (message: string) => new AppError('UPDATE_DOWNLOAD', message);

const cancelledError = () => new AppError('UPDATE_CANCELLED', 'Unduhan dibatalkan.');
