import type { SendRequest, StartDownload } from '../http.ts';

export const sendRequest: SendRequest = (address, { method, headers, body, timeoutSeconds }) =>
  fetch(address, {
    method,
    headers,
    body: body as BodyInit | undefined,
    signal: AbortSignal.timeout(timeoutSeconds * 1000),
  });

export const startDownload: StartDownload = async (address, { headers, timeoutSeconds, cancelled }) => {
  cancelled.throwIfAborted();
  const exchange = new AbortController();
  // `AbortSignal.any` is missing before Chrome 116.
  cancelled.addEventListener('abort', () => exchange.abort());
  const timer = setTimeout(() => exchange.abort(new Error('waktu habis')), timeoutSeconds * 1000);
  try {
    const answer = await fetch(address, { headers, signal: exchange.signal });
    if (!answer.ok) await answer.body?.cancel();
    return { status: answer.status, pieces: readPieces(answer) };
  } finally {
    clearTimeout(timer);
  }
};

async function* readPieces({ body }: Response) {
  const reader = body?.getReader();
  try {
    for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) yield piece.value;
  } finally {
    await reader?.cancel();
  }
}
