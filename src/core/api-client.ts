import * as v from 'valibot';
import type { HttpAnswer } from '../platform/http.ts';
import { AppError, fail, hasCode } from './errors.ts';
import { filledText, orNull, readJsonObject, type Shape } from './json.ts';
import type { ServerAccess } from './server-access.ts';

/** A request to the store's server, in the name of this device. */
export interface ServerRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** Begins with "/". */
  path: string;
  json?: object;
  /** Goes in place of JSON. */
  file?: { bytes: Uint8Array; contentType: string };
  headers?: Record<string, string>;
  /** For the whole exchange; 10 when left out. */
  timeoutSeconds?: number;
}

/** The server has answered, and refused. Its status tells whether the same request may succeed later. */
export class ApiHttpError extends AppError {
  constructor(
    readonly status: number,
    code: string,
    message: string,
  ) {
    super(code, message);
  }
}

/** The server has too much to do, or is just being updated: the same request may succeed later. */
export const isServerBusy = (error: unknown): boolean =>
  error instanceof ApiHttpError && (error.status >= 500 || error.status === 408 || error.status === 429);

/**
 * Asks the server, and gives what its answer says in the shape that the caller needs; an answer that can't be read
 * counts as empty. A refusal has the code and the message that the server gave.
 */
export async function askServer<Answer>(
  server: ServerAccess,
  request: ServerRequest,
  shape: Shape<Answer>,
): Promise<Answer> {
  return readAnswer(await send(server, request, 'application/json', readText), shape);
}

/** A bare list counts as the "list" of an object. */
const readAnswer = <Answer>(json: string, shape: Shape<Answer>): Answer =>
  readJsonObject(/^\s*\[/.test(json) ? `{"list":${json}}` : json, shape) ??
  fail(new AppError('BAD_ANSWER', 'Jawaban server tidak dikenal.'));

/** The same for what seldom changes: null when the server still has what it answered with this tag. */
export async function askForNews<Answer>(
  server: ServerAccess,
  request: ServerRequest,
  knownTag: string | null,
  shape: Shape<Answer>,
): Promise<{ answer: Answer; etag: string | null } | null> {
  const headers = { ...request.headers, ...(knownTag !== null && { 'if-none-match': knownTag }) };
  try {
    const { json, etag } = await send(server, { ...request, headers }, 'application/json', async (answer) => ({
      json: await answer.text(),
      etag: answer.headers.get('etag'),
    }));
    return { answer: readAnswer(json, shape), etag };
  } catch (error) {
    if (error instanceof ApiHttpError && error.status === 304) return null;
    throw error;
  }
}

/** For requests that need no answer but that they arrived. */
export async function tellServer(server: ServerAccess, request: ServerRequest): Promise<void> {
  await send(server, request, 'application/json', readText);
}

export const downloadPhoto = (server: ServerAccess, path: string): Promise<Uint8Array> =>
  send(server, { method: 'GET', path }, 'image/*, application/json', readBytes);

type ReadAnswer<Result> = (answer: HttpAnswer) => Promise<Result>;
const readText: ReadAnswer<string> = (answer) => answer.text();
const readBytes: ReadAnswer<Uint8Array> = async (answer) => new Uint8Array(await answer.arrayBuffer());

/** A token may have run out since the last request: a new one gives the request its second and last try. */
async function send<Result>(
  server: ServerAccess,
  request: ServerRequest,
  accept: string,
  read: ReadAnswer<Result>,
): Promise<Result> {
  try {
    return await exchange(server, request, accept, read);
  } catch (error) {
    if (server.renewToken === null || !hasCode(error, 'TOKEN_EXPIRED')) throw error;
    await server.renewToken();
    return exchange(server, request, accept, read);
  }
}

async function exchange<Result>(
  server: ServerAccess,
  { method, path, json, file, headers: ownHeaders, timeoutSeconds = 10 }: ServerRequest,
  accept: string,
  read: ReadAnswer<Result>,
): Promise<Result> {
  const headers: Record<string, string> = { accept, ...ownHeaders };
  const token = server.apiToken();
  if (token !== null) headers.authorization = `Bearer ${token}`;
  if (json || file) headers['content-type'] = file?.contentType ?? 'application/json';
  const body = file?.bytes ?? (json && JSON.stringify(json));
  let refusal: AppError;
  try {
    const answer = await server.sendRequest(`${server.apiBaseUrl}${path}`, { method, headers, body, timeoutSeconds });
    if (answer.ok) return await read(answer);
    refusal = refusalError(answer.status, await answer.text());
  } catch {
    throw new AppError('SERVER_UNREACHABLE', 'Server tidak bisa dihubungi. Periksa koneksi internet lalu coba lagi.');
  }
  throw refusal;
}

const refusalShape = v.object({ code: orNull(filledText), message: orNull(filledText) });

function refusalError(status: number, json: string): ApiHttpError {
  const said = readJsonObject(json, refusalShape);
  const message = said?.message ?? `Server menolak permintaan (HTTP ${status}).`;
  return new ApiHttpError(status, said?.code ?? `HTTP_${status}`, message);
}
