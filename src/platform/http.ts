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

/** An answer that is read while it comes. */
export interface Download {
  readonly status: number;
  readonly pieces: AsyncIterable<Uint8Array<ArrayBuffer>>;
}

interface DownloadRequest {
  headers: Record<string, string>;
  /** Until the answer begins. */
  timeoutSeconds: number;
  /** Ends the exchange at once, whatever it waits for. */
  cancelled: AbortSignal;
}

/** Asks for a large file. It fails, as does reading its pieces, when the connection does. */
export type StartDownload = (address: string, request: DownloadRequest) => Promise<Download>;
