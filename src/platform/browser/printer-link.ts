import type { BtStrategy } from '../printer.ts';

/** A printer that the browser lets the app use, whatever it is reached by. */
export interface PrinterLink {
  readonly address: string;
  readonly name: string | null;
  /** What a technician should know about the way to this printer. */
  readonly description: string;
  readonly isOpen: boolean;
  open(strategy: BtStrategy): Promise<void>;
  write(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

/** One of the browser's ways to printers. */
export interface PrinterFinder {
  isSupported(): boolean;
  /** Finds a printer that the user has allowed before. */
  find(address: string): Promise<PrinterLink | null>;
  /** Opens the browser's own list of devices, cut down to the given name where the browser can do that. */
  choose(name: string | null): Promise<PrinterLink>;
}
