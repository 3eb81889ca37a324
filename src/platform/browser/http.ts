import type { SendRequest } from '../http.ts';

export const sendRequest: SendRequest = (address, { method, headers, body, timeoutSeconds }) =>
  fetch(address, {
    method,
    headers,
    body: body as BodyInit | undefined,
    signal: AbortSignal.timeout(timeoutSeconds * 1000),
  });
