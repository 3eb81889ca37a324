import { AppError, errorText } from '../core/errors.ts';
import { appIdentity } from '../core/identity.ts';
import {
  type BtStrategy,
  btStrategies,
  type ConnectResult,
  type PrinterDevice,
  type PrinterKind,
  PrinterPermissionError,
  type PrinterPort,
  type WriteResult,
} from '../platform/printer.ts';

/** One document on its way to the printer, made by the data worker. */
export interface PrintJob {
  address: string;
  /** As messages call the printer; null when it has no name. */
  printerName: string | null;
  bytes: Uint8Array;
}

interface Connection {
  address: string;
  strategy: BtStrategy;
}

/**
 * Sends print jobs one after the other over one connection, which stays open for the next job. Lives on the screen
 * thread: only there can a printer be reached.
 */
export class PrintJobs {
  readonly kinds: readonly PrinterKind[];
  /** False where nothing can be printed, so that documents are shared as text and the screen says so. */
  readonly isSupported: boolean;
  private lastJob: Promise<void> = Promise.resolve();
  private connection: Connection | null = null;
  /** By address, the strategy that printed last. */
  private readonly provenStrategies = new Map<string, BtStrategy>();

  constructor(private readonly port: PrinterPort) {
    this.kinds = port.kinds;
    this.isSupported = port.kinds.length > 0;
  }

  /** For the printer settings; null when the user chose nothing. */
  choosePrinter(kind: PrinterKind): Promise<PrinterDevice | null> {
    return explainRefusal(this.port.choose(kind));
  }

  /** Ends when the printer has taken every byte. */
  sendPrintJob(job: PrintJob): Promise<void> {
    const sent = this.lastJob.then(() => this.send(job));
    this.lastJob = sent.catch(() => undefined);
    return sent;
  }

  private async send(job: PrintJob): Promise<void> {
    await this.ensureBluetoothReady(job);
    const log: string[] = [];
    let failed: BtStrategy | null = null;
    for (const attempt of [1, 2]) {
      if (attempt === 2) {
        await this.disconnect();
        await this.port.pause(700);
      }
      const open = this.openConnectionTo(job.address);
      const { strategy }: Connection =
        open ?? (await this.connect(job, this.strategiesFor(job.address, failed), attempt, log));
      const result = await this.write(job.bytes);
      if (result.ok) {
        this.provenStrategies.set(job.address, strategy);
        return;
      }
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
    const permission = await explainRefusal(this.port.requestPermission({ address, name: printerName }));
    if (permission === 'denied') throw permissionMissing();
    if (permission === 'blocked') {
      throw new AppError('BT_PERMISSION', `Izin Bluetooth ditolak. Aktifkan di ${permissionPath}`);
    }
    const isOn = await explainRefusal(this.port.enabled(), () => false);
    if (!isOn) throw new AppError('BT_OFF', 'Bluetooth HP mati. Nyalakan Bluetooth lalu coba lagi.');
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

  /** Not tried again when it fails: the user has to see to the printer first. */
  private async connect(
    job: PrintJob,
    strategies: readonly BtStrategy[],
    attempt: number,
    log: string[],
  ): Promise<Connection> {
    await this.disconnect();
    const request = {
      address: job.address,
      strategies,
      timeoutMs: 8000,
      settleMs: attempt === 1 ? 450 : 900,
      fallbackSettleMs: 900,
    };
    const result = await explainRefusal<ConnectResult>(this.port.connect(request), (error) => ({
      ok: false,
      error,
      device: null,
    }));
    if (result.device && !log.some((entry) => entry.startsWith('dev '))) log.unshift(`dev ${result.device}`);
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

  private write(bytes: Uint8Array): Promise<WriteResult> {
    const request = { bytes, chunk: 256, pauseMs: 10, timeoutMs: 3 * bytes.length + 15_000 };
    return explainRefusal(this.port.write(request), (error) => ({ ok: false, written: 0, error }));
  }

  private async disconnect(): Promise<void> {
    this.connection = null;
    await this.port.disconnect().catch(() => undefined);
  }
}

const named = (printer: string, { printerName }: PrintJob): string =>
  printerName ? `${printer} ${printerName}` : printer;

const permissionPath = `Pengaturan HP → Aplikasi → ${appIdentity.title} → Izin → Perangkat sekitar.`;

const permissionMissing = (details?: string): AppError =>
  new AppError(
    'BT_PERMISSION',
    `Izin Bluetooth belum diberikan. Coba lagi lalu pilih Izinkan, atau aktifkan di ${permissionPath}`,
    details,
  );

/** Whatever the port is asked, a refusal tells the user what to allow; other failures can count as an answer. */
async function explainRefusal<Answer>(
  question: Promise<Answer>,
  onFailure?: (error: string) => Answer,
): Promise<Answer> {
  try {
    return await question;
  } catch (error) {
    if (error instanceof PrinterPermissionError) throw permissionMissing(error.message);
    if (!onFailure) throw error;
    return onFailure(errorText(error));
  }
}
