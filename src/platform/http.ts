export interface HttpRequest {
  method: string;
  headers: Record<string, string>;
  body?: string | Uint8Array;
  /** For the whole exchange, up to the answer's last byte. */
  timeoutSeconds: number;
}

/** What the app needs of the browser's own `Response`. */
export interface HttpAnswer {
  /** The status is one of 200 to 299. */
  readonly ok: boolean;
  readonly status: number;
  readonly headers: { get(name: string): string | null };
  text(): Promise<string>;
  arrayBuffer(): Promise<ArrayBuffer>;
}

/** Sends one request. It fails, as does reading the answer, when the server can't be reached in time. */
export type SendRequest = (address: string, request: HttpRequest) => Promise<HttpAnswer>;
