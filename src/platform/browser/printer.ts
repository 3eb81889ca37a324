import type {
  BtPermission,
  BtRefusal,
  ConnectRequest,
  ConnectResult,
  PrinterDevice,
  PrinterKind,
  PrinterPort,
  WriteRequest,
  WriteResult,
} from '../printer.ts';
import { isBluetoothAvailable, isLowEnergyAddress, lowEnergyPrinters } from './low-energy-printer.ts';
import type { PrinterFinder, PrinterLink } from './printer-link.ts';
import { serialPrinters } from './serial-printer.ts';

const finders: Readonly<Record<PrinterKind, PrinterFinder>> = { classic: serialPrinters, lowEnergy: lowEnergyPrinters };

/** Printers as Chromium reaches them: the user picks one from the browser's own list, which opens only after a tap. */
export class BrowserPrinterPort implements PrinterPort {
  readonly kinds = (Object.keys(finders) as PrinterKind[]).filter((kind) => finders[kind].isSupported());
  readonly enabled = isBluetoothAvailable;
  readonly pause = (milliseconds: number): Promise<void> => new Promise((done) => setTimeout(done, milliseconds));
  /** The printers that the browser allows, by the address under which the settings know them. */
  private readonly links = new Map<string, PrinterLink>();
  private openLink: PrinterLink | null = null;
  /** Counts the connections that were begun or given up. */
  private round = 0;

  async choose(kind: PrinterKind): Promise<PrinterDevice | BtRefusal> {
    const link = await askUser(kind, null);
    if (typeof link === 'string') return link;
    this.links.set(link.address, link);
    return { address: link.address, name: link.name };
  }

  /** The browser may have forgotten the printer since it was chosen; then the user points at it again. */
  async requestPermission({ address, name }: PrinterDevice): Promise<BtPermission> {
    // Also the address that came with a backup from another platform belongs to a classic printer.
    const kind = isLowEnergyAddress(address) ? 'lowEnergy' : 'classic';
    if (!this.kinds.includes(kind)) return 'blocked';
    const link = this.links.get(address) ?? (await finders[kind].find(address)) ?? (await askUser(kind, name));
    if (typeof link === 'string') return link;
    this.links.set(address, link);
    return 'granted';
  }

  isConnected(): boolean {
    return this.openLink?.isOpen === true;
  }

  async connect(request: ConnectRequest): Promise<ConnectResult> {
    const link = this.links.get(request.address) as PrinterLink;
    const device = link.description;
    const limit = AbortSignal.timeout(request.timeoutMs);
    const failures: string[] = [];
    const round = ++this.round;
    for (const strategy of request.strategies) {
      try {
        await within(limit, () => link.open(strategy));
        await this.pause(failures.length === 0 ? request.settleMs : request.fallbackSettleMs);
        if (round !== this.round) throw new Error('given up');
        this.openLink = link;
        return { ok: true, strategy, error: failures.join('; ') || null, device };
      } catch (error) {
        failures.push(`${strategy} ${error}`);
        await close(link);
        if (limit.aborted || round !== this.round) break;
      }
    }
    return { ok: false, error: failures.join('; '), device };
  }

  async write({ bytes, chunk, pauseMs, timeoutMs }: WriteRequest): Promise<WriteResult> {
    const limit = AbortSignal.timeout(timeoutMs);
    let written = 0;
    try {
      while (written < bytes.length) {
        if (written > 0) await this.pause(pauseMs);
        const part = bytes.subarray(written, written + chunk);
        await within(limit, () => (this.openLink as PrinterLink).write(part));
        written += part.length;
      }
      return { ok: true };
    } catch (error) {
      return { ok: false, written, error: String(error) };
    }
  }

  async disconnect(): Promise<void> {
    this.round++;
    const link = this.openLink;
    this.openLink = null;
    if (link) await close(link);
  }
}

async function askUser(kind: PrinterKind, name: string | null): Promise<PrinterLink | BtRefusal> {
  if (!navigator.userActivation.isActive) return 'denied';
  try {
    return await finders[kind].choose(name);
  } catch (error) {
    const reason = (error as Error).name;
    if (reason === 'NotFoundError') return 'denied';
    if (reason === 'SecurityError') return 'blocked';
    throw error;
  }
}

/** A connection that is already broken can't be closed, and needn't be. */
const close = (link: PrinterLink): Promise<void> => link.close().catch(() => undefined);

async function within<Result>(limit: AbortSignal, work: () => Promise<Result>): Promise<Result> {
  limit.throwIfAborted();
  const late = new Promise<never>((_, reject) => {
    limit.addEventListener('abort', () => reject(limit.reason), { once: true });
  });
  return Promise.race([work(), late]);
}
