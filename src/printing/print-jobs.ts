import { AppError } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import {
  type BtStrategy,
  btStrategies,
  type PrinterDevice,
  type PrinterKind,
  type PrinterPort,
} from '../platform/printer.ts';

/** One document on its way to the printer, made by the data worker. */
export interface PrintJob {
  address: string;
  /** As messages call the printer; null when it has no name. */
  printerName: string | null;
  /** No other phone of the shop wants the printer: the connection is kept, as a new one takes seconds. */
  isAlone: boolean;
  bytes: Uint8Array;
}

interface Connection {
  address: string;
  strategy: BtStrategy;
}

/** After so long without a job the other phones of a shop may have the printer. */
const restMs = 10_000;
/** Long enough for another phone to print and let go. */
const patienceMs = 15_000;

/**
 * Sends print jobs one after the other over one connection, which stays open for the next job. Lives on the screen
 * thread: only there can a printer be reached.
 */
export class PrintJobs {
  readonly kinds: readonly PrinterKind[];
  /** False where nothing can be printed, so that documents are shared as text and the screen says so. */
  readonly isSupported: boolean;
  private lastWork: Promise<unknown> = Promise.resolve();
  /** Counts the printers: the jobs of one that is being replaced end. */
  private printer = 0;
  private sentJobs = 0;
  private connection: Connection | null = null;
  /** By address, the strategy that printed last. */
  private readonly provenStrategies = new Map<string, BtStrategy>();

  constructor(private readonly port: PrinterPort) {
    this.kinds = port.kinds;
    this.isSupported = port.kinds.length > 0;
  }

  /** For the printer settings; null when the user chose nothing. Waits for no job: the present printer may hang. */
  choosePrinter(kind: PrinterKind): Promise<PrinterDevice | null> {
    this.printer++;
    this.lastWork = Promise.resolve();
    return this.inTurn(async () => {
      await this.ensureBluetoothOn();
      await this.disconnect();
      const answer = await this.port.choose(kind);
      if (answer === 'blocked') throw permissionBlocked();
      return answer === 'denied' ? null : answer;
    });
  }

  /** Ends when the printer has taken every byte. */
  sendPrintJob(job: PrintJob): Promise<void> {
    const { printer } = this;
    return this.inTurn(async () => {
      const count = ++this.sentJobs;
      try {
        await this.send(job, () => this.requirePrinter(printer));
      } finally {
        if (!job.isAlone) setTimeout(() => this.inTurn(() => this.letGo(count)), restMs);
      }
    });
  }

  private requirePrinter(printer: number): void {
    if (printer === this.printer) return;
    throw new AppError('PRINT_FAILED', 'Cetakan berhenti karena printer diganti. Cetak ulang.');
  }

  /** Unless something was printed since that job. */
  private async letGo(job: number): Promise<void> {
    if (job === this.sentJobs) await this.disconnect();
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = this.lastWork.then(work);
    this.lastWork = done.catch(() => undefined);
    return done;
  }

  private async send(job: PrintJob, requirePrinter: () => void): Promise<void> {
    requirePrinter();
    await this.ensureBluetoothReady(job);
    const log: string[] = [];
    let failed: BtStrategy | null = null;
    for (const attempt of [1, 2]) {
      if (attempt === 2) {
        await this.disconnect();
        await this.port.pause(700);
        requirePrinter();
      }
      const open = this.openConnectionTo(job.address);
      const { strategy }: Connection =
        open ?? (await this.connect(job, this.strategiesFor(job.address, failed), attempt, log, requirePrinter));
      const timeoutMs = 3 * job.bytes.length + 15_000;
      const result = await this.port.write({ bytes: job.bytes, chunk: 256, pauseMs: 10, timeoutMs });
      if (result.ok) {
        this.provenStrategies.set(job.address, strategy);
        return;
      }
      requirePrinter();
      const progress = `${result.written}/${job.bytes.length} B gagal: ${result.error}`;
      log.push(`#${attempt} ${strategy}${open ? ' (sambungan lama)' : ''}: tulis ${progress}`);
      // A connection from before may simply have been lost, which says nothing against its strategy.
      if (!open) {
        failed = strategy;
        if (this.provenStrategies.get(job.address) === strategy) this.provenStrategies.delete(job.address);
      }
    }
    await this.disconnect();
    throw new AppError(
      'PRINT_FAILED',
      `Gagal mengirim ke ${named('printer', job)} walau sudah dicoba 2 kali. Matikan lalu nyalakan printer, cek kertas dan baterai, lalu cetak ulang.`,
      log.join(' | '),
    );
  }

  private async ensureBluetoothReady({ address, printerName }: PrintJob): Promise<void> {
    await this.ensureBluetoothOn();
    const permission = await this.port.requestPermission({ address, name: printerName });
    if (permission === 'blocked') throw permissionBlocked();
    if (permission === 'denied') {
      throw new AppError(
        'BT_PERMISSION',
        `Izin Bluetooth belum diberikan. Coba lagi lalu pilih Izinkan, atau aktifkan di ${permissionPath}`,
      );
    }
  }

  /** Comes before anything that may ask the user to pick a device: there is none to pick while Bluetooth is off. */
  private async ensureBluetoothOn(): Promise<void> {
    if (await this.port.enabled()) return;
    throw new AppError('BT_OFF', 'Bluetooth HP mati. Nyalakan Bluetooth lalu coba lagi.');
  }

  private openConnectionTo(address: string): Connection | null {
    return this.connection?.address === address && this.port.isConnected() ? this.connection : null;
  }

  /** What printed before comes first, and what has just failed last. */
  private strategiesFor(address: string, failed: BtStrategy | null): BtStrategy[] {
    if (failed) {
      const next = btStrategies.indexOf(failed) + 1;
      return [...btStrategies.slice(next), ...btStrategies.slice(0, next)];
    }
    const proven = this.provenStrategies.get(address);
    return proven ? [proven, ...btStrategies.filter((strategy) => strategy !== proven)] : [...btStrategies];
  }

  /** Fails only once another phone would have let go: then the user has to see to the printer first. */
  private async connect(
    job: PrintJob,
    strategies: readonly BtStrategy[],
    attempt: number,
    log: string[],
    requirePrinter: () => void,
  ): Promise<Connection> {
    await this.disconnect();
    const { address, isAlone } = job;
    const settleMs = attempt === 1 ? 450 : 900;
    const request = { address, strategies, timeoutMs: 8000, settleMs, fallbackSettleMs: 900 };
    const givesUpAt = isAlone ? 0 : Date.now() + patienceMs;
    let result = await this.port.connect(request);
    while (!result.ok && Date.now() < givesUpAt) {
      await this.port.pause(1000);
      requirePrinter();
      result = await this.port.connect(request);
    }
    requirePrinter();
    if (!log.some((entry) => entry.startsWith('dev '))) log.unshift(`dev ${result.device}`);
    if (!result.ok) {
      log.push(`sambung gagal: ${result.error}`);
      throw new AppError(
        'PRINTER_OFFLINE',
        `${named('Printer', job)} tidak bisa dihubungi. Pastikan printer menyala, dekat dengan HP, dan tidak sedang tersambung ke HP lain.`,
        log.join(' | '),
      );
    }
    if (result.error) log.push(`sambung: ${result.error}`);
    this.connection = { address: job.address, strategy: result.strategy };
    return this.connection;
  }

  private async disconnect(): Promise<void> {
    this.connection = null;
    await this.port.disconnect();
  }
}

const named = (printer: string, { printerName }: PrintJob): string =>
  printerName ? `${printer} ${printerName}` : printer;

const permissionPath = `Pengaturan HP → Aplikasi → ${appIdentity.title} → Izin → Perangkat sekitar.`;

const permissionBlocked = (): AppError =>
  new AppError('BT_PERMISSION', `Izin Bluetooth ditolak. Aktifkan di ${permissionPath}`);
