import * as v from 'valibot';
import { AppError, errorText } from '../core/errors.ts';
import { listOf, orNull } from '../core/json.ts';
import type { HttpAnswer, SendRequest } from '../platform/http.ts';

/** Whoever takes part in the trial gets versions earlier. */
export type UpdateChannel = 'stable' | 'beta';

const versionPattern = /^\d+(\.\d+){0,3}([-+][0-9A-Za-z.-]+)?$/;

const count = v.pipe(v.number(), v.integer(), v.minValue(1));
const digest = v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/));
const noteLines = v.pipe(
  listOf(v.string()),
  v.transform((lines) => lines.join('\n')),
);

const fileShape = v.object({
  name: v.pipe(v.string(), v.regex(/^(?!\.)[A-Za-z0-9._-]+\.apk$/)),
  size: count,
  sha256: digest,
  versionCode: count,
  abi: v.optional(v.string(), 'universal'),
});

/** In the order in which what is wrong is told. */
const feedShape = v.object({
  app: v.string(),
  version: v.pipe(v.string(), v.regex(versionPattern)),
  build: count,
  /** The lowest version that may still be used; empty when all may. */
  minVersion: v.nullish(v.pipe(v.string(), v.union([v.literal(''), v.pipe(v.string(), v.regex(versionPattern))])), ''),
  /** The certificate with which the release is signed. */
  signerSha256: v.nullish(
    v.pipe(
      v.string(),
      v.transform((text) => text.toLowerCase().replaceAll(':', '')),
      digest,
    ),
    null,
  ),
  files: v.pipe(v.array(fileShape), v.minLength(1)),
  releaseDate: orNull(v.string()),
  notes: v.fallback(v.union([v.string(), noteLines]), ''),
});

/** One release of one channel. */
export type UpdateFeed = v.InferOutput<typeof feedShape>;

/** The build of a release for one kind of device. */
export type UpdateFile = v.InferOutput<typeof fileShape>;

const reasons: Readonly<Record<string, string>> = {
  version: 'versi',
  build: 'nomor build',
  minVersion: 'versi minimum',
  signerSha256: 'sidik penanda tangan',
  files: 'daftar file kosong',
  name: 'nama file',
  size: 'ukuran file',
};

export function parseUpdateFeed(text: string, expectedApp: string): UpdateFeed {
  const said = parseObject(text);
  if (said.app !== expectedApp) throw invalidFeed(`bukan untuk aplikasi ini (${said.app})`);
  const read = v.safeParse(feedShape, said, { abortEarly: true });
  if (read.success) return read.output;
  const key = read.issues[0].path?.at(-1)?.key;
  throw invalidFeed(typeof key === 'number' ? 'file' : (reasons[String(key)] ?? String(key)));
}

function parseObject(text: string): { app?: unknown } {
  let said: unknown;
  try {
    said = JSON.parse(text);
  } catch {
    throw invalidFeed('bukan JSON');
  }
  if (typeof said !== 'object' || said === null || Array.isArray(said)) throw invalidFeed('bukan objek');
  return said;
}

const invalidFeed = (reason: string) => new AppError('UPDATE_FEED_INVALID', `Info pembaruan tidak valid: ${reason}`);

export function updateFeedUrl(base: string, channel: string): URL {
  if (channel !== 'stable' && channel !== 'beta') {
    throw new AppError('UPDATE_CHANNEL', `Kanal pembaruan tidak dikenal: ${channel}`);
  }
  const folder = new URL(base.endsWith('/') ? base : `${base}/`);
  const isLocal = folder.hostname === 'localhost' || folder.hostname === '127.0.0.1';
  if (folder.protocol !== 'https:' && !(folder.protocol === 'http:' && isLocal)) {
    throw new AppError('UPDATE_URL', 'Alamat pembaruan harus https://');
  }
  return new URL(`${channel}/latest.json`, folder);
}

export const updateFileUrl = (base: string, channel: string, { name }: UpdateFile): URL =>
  new URL(encodeURIComponent(name), updateFeedUrl(base, channel));

/** Asks what the newest release of a channel is. */
export async function fetchUpdateFeed(
  sendRequest: SendRequest,
  base: string,
  channel: UpdateChannel,
  expectedApp: string,
): Promise<UpdateFeed> {
  const address = updateFeedUrl(base, channel);
  // No cache on the way has seen this address before.
  address.searchParams.set('t', String(Date.now()));
  const answer = await ask(sendRequest, address.href);
  if (answer.status === 404) {
    throw new AppError('UPDATE_NO_RELEASE', 'Belum ada versi yang diterbitkan di kanal ini.');
  }
  if (answer.status !== 200) {
    throw new AppError('UPDATE_OFFLINE', `Server pembaruan menjawab ${answer.status}. Coba lagi nanti.`);
  }
  return parseUpdateFeed(answer.text, expectedApp);
}

async function ask(sendRequest: SendRequest, address: string): Promise<{ status: number; text: string }> {
  try {
    const headers = { 'Cache-Control': 'no-cache' };
    const answer: HttpAnswer = await sendRequest(address, { method: 'GET', headers, timeoutSeconds: 20 });
    return { status: answer.status, text: await answer.text() };
  } catch (error) {
    throw new AppError(
      'UPDATE_OFFLINE',
      `Tidak bisa memeriksa pembaruan. Periksa koneksi internet lalu coba lagi. (${errorText(error)})`,
    );
  }
}
