import type { HttpAnswer, HttpRequest } from '../platform/http.ts';
import { AppError } from './errors.ts';
import type { ServerAccess } from './server-access.ts';
import { isJsonObject, parseJson } from './stored-json.ts';

interface FileRequest {
  method: 'PUT' | 'DELETE';
  body?: Uint8Array;
  contentType?: string;
  timeoutSeconds?: number;
}

/** Sends a file to the server, or has one removed there, and gives the answer's JSON object. */
export function uploadFile(
  server: ServerAccess,
  path: string,
  { method, body, contentType = 'application/octet-stream', timeoutSeconds = 10 }: FileRequest,
): Promise<Record<string, unknown>> {
  const headers = { accept: 'application/json', 'content-type': contentType };
  return exchange(server, path, { method, headers, body, timeoutSeconds }, readJsonObject);
}

export const downloadPhoto = (server: ServerAccess, path: string): Promise<Uint8Array> =>
  exchange(
    server,
    path,
    { method: 'GET', headers: { accept: 'image/*, application/json' }, timeoutSeconds: 10 },
    async (answer) => new Uint8Array(await answer.arrayBuffer()),
  );

/** One exchange with the server in the name of this device. A refusal has the code and the message that the server gave. */
async function exchange<Result>(
  server: ServerAccess,
  path: string,
  request: HttpRequest,
  read: (answer: HttpAnswer) => Promise<Result>,
): Promise<Result> {
  const token = server.apiToken();
  const headers = token === null ? request.headers : { ...request.headers, authorization: `Bearer ${token}` };
  let refusal: AppError;
  try {
    const answer = await server.sendRequest(`${server.apiBaseUrl}${path}`, { ...request, headers });
    if (answer.ok) return await read(answer);
    refusal = refusalError(answer.status, await readJsonObject(answer));
  } catch {
    throw new AppError('SERVER_UNREACHABLE', 'Server tidak bisa dihubungi. Periksa koneksi internet lalu coba lagi.');
  }
  throw refusal;
}

async function readJsonObject(answer: HttpAnswer): Promise<Record<string, unknown>> {
  const value = parseJson(await answer.text());
  return isJsonObject(value) ? value : {};
}

function refusalError(status: number, { code, message }: Record<string, unknown>): AppError {
  return new AppError(textOr(code, `HTTP_${status}`), textOr(message, `Server menolak permintaan (HTTP ${status}).`));
}

const textOr = (value: unknown, fallback: string): string =>
  typeof value === 'string' && value !== '' ? value : fallback;
