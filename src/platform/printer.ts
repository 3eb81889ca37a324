/** The ways to open a connection, in the order in which a printer that nobody knows yet is tried. */
export const btStrategies = ['insecure', 'secure', 'channel1'] as const;
export type BtStrategy = (typeof btStrategies)[number];

/** Denied can be asked again; blocked must be changed in the phone's settings. */
export type BtPermission = 'granted' | 'denied' | 'blocked';

/** Classic Bluetooth printers appear as a serial port, and only after they were paired in the phone's settings. */
export type PrinterKind = 'classic' | 'lowEnergy';

export interface PrinterDevice {
  address: string;
  /** Null when the platform doesn't tell. */
  name: string | null;
}

export interface ConnectRequest {
  address: string;
  strategies: readonly BtStrategy[];
  timeoutMs: number;
  /** The rest that a printer needs before its first byte, and the one after a strategy that was not the first. */
  settleMs: number;
  fallbackSettleMs: number;
}

export type ConnectResult =
  /** The error tells which strategies failed before the one that worked. */
  | { ok: true; strategy: BtStrategy; error: string | null; device: string | null }
  | { ok: false; error: string; device: string | null };

export interface WriteRequest {
  bytes: Uint8Array;
  chunk: number;
  pauseMs: number;
  timeoutMs: number;
}

/** How many bytes the printer took, also when that were not all. */
export type WriteResult = { ok: true; written: number } | { ok: false; written: number; error: string };

/** The platform refused to touch Bluetooth devices at all. */
export class PrinterPermissionError extends Error {}

/** The device's way to a Bluetooth printer: one connection at a time. */
export interface PrinterPort {
  /** What this device can reach. Without any, documents are shared as text. */
  readonly kinds: readonly PrinterKind[];
  /** Lets the user choose a device, which needs a tap; null when the user chose none. */
  choose(kind: PrinterKind): Promise<PrinterDevice | null>;
  /** Asks the user only when the platform doesn't allow this printer yet. */
  requestPermission(printer: PrinterDevice): Promise<BtPermission>;
  enabled(): Promise<boolean>;
  isConnected(): boolean;
  /** Only for a printer with permission. */
  connect(request: ConnectRequest): Promise<ConnectResult>;
  write(request: WriteRequest): Promise<WriteResult>;
  disconnect(): Promise<void>;
  pause(milliseconds: number): Promise<void>;
}
