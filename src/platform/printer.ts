/** The ways to open a connection, in the order in which a printer that nobody knows yet is tried. */
export const btStrategies = ['insecure', 'secure', 'channel1'] as const;
export type BtStrategy = (typeof btStrategies)[number];

/** Denied can be asked for again; blocked must be changed in the phone's settings. */
export type BtPermission = 'granted' | BtRefusal;
export type BtRefusal = 'denied' | 'blocked';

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
  | { ok: true; strategy: BtStrategy; error: string | null; device: string }
  | { ok: false; error: string; device: string };

export interface WriteRequest {
  bytes: Uint8Array;
  chunk: number;
  pauseMs: number;
  timeoutMs: number;
}

/** A failure tells how many bytes the printer had taken until then. */
export type WriteResult = { ok: true } | { ok: false; written: number; error: string };

/** The device's way to its Bluetooth printer, with one connection at a time. Failures are answers, not exceptions. */
export interface PrinterPort {
  /** What can be reached from here. */
  readonly kinds: readonly PrinterKind[];
  /** Lets the user choose a device, which needs a tap; denied when none was chosen. */
  choose(kind: PrinterKind): Promise<PrinterDevice | BtRefusal>;
  /** Asks the user only when this printer isn't allowed yet. Everything below needs it first. */
  requestPermission(printer: PrinterDevice): Promise<BtPermission>;
  enabled(): Promise<boolean>;
  isConnected(): boolean;
  connect(request: ConnectRequest): Promise<ConnectResult>;
  write(request: WriteRequest): Promise<WriteResult>;
  disconnect(): Promise<void>;
  pause(milliseconds: number): Promise<void>;
}
