/** What business code may use besides the language: every browser, worker and Node has it. */
declare function setTimeout(work: (value?: never) => void, milliseconds?: number): unknown;

declare const performance: { now(): number };

declare class TextDecoder {
  constructor(encoding?: 'latin1' | 'utf-8' | 'utf-16be' | 'utf-16le', options?: { fatal?: boolean });
  decode(bytes: Uint8Array): string;
}

declare class DecompressionStream {
  constructor(format: 'deflate-raw');
  readonly writable: { getWriter(): { write(bytes: Uint8Array): Promise<void>; close(): Promise<void> } };
  readonly readable: {
    getReader(): { read(): Promise<{ value?: Uint8Array<ArrayBuffer>; done: boolean }>; cancel(): Promise<void> };
  };
}

declare class CompressionStream {
  constructor(format: 'deflate-raw' | 'gzip');
  readonly writable: DecompressionStream['writable'];
  readonly readable: DecompressionStream['readable'];
}

declare class Response {
  constructor(content: CompressionStream['readable']);
  arrayBuffer(): Promise<ArrayBuffer>;
}

/** A file that lies on the device and is read piece by piece. */
declare class Blob {
  constructor(pieces: readonly (Blob | Uint8Array)[]);
  readonly size: number;
  slice(start: number, end: number): Blob;
  arrayBuffer(): Promise<ArrayBuffer>;
}

declare class URL {
  constructor(address: string, base?: URL);
  readonly protocol: string;
  readonly hostname: string;
  readonly href: string;
  readonly searchParams: { set(name: string, value: string): void };
}

/** Tells work that it is no longer wanted. */
declare class AbortController {
  readonly signal: AbortSignal;
  abort(): void;
}

interface AbortSignal {
  readonly aborted: boolean;
  addEventListener(type: 'abort', listener: () => void): void;
}

/** Vite gives it to what it builds. */
interface ImportMeta {
  readonly env?: Readonly<Record<string, string | undefined>>;
}

/** Only where there is no `import.meta.env`. */
declare const process: { readonly env: Readonly<Record<string, string | undefined>> };
