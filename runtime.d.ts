/** What business code may use besides the language: every browser, worker and Node has it. */
declare function setTimeout(work: (value?: never) => void, milliseconds?: number): unknown;

declare const performance: { now(): number };

declare class TextDecoder {
  decode(bytes: Uint8Array): string;
}
