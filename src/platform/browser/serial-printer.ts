import type { PrinterFinder, PrinterLink } from './printer-link.ts';

const serialPortProfile = '00001101-0000-1000-8000-00805f9b34fb';

/** Classic Bluetooth printers. The browser tells neither name nor address of a port, so it may know only one. */
export const serialPrinters: PrinterFinder = {
  isSupported: () => 'serial' in navigator,

  async find(address) {
    const [port] = await navigator.serial.getPorts();
    return port ? new SerialPrinter(port, address) : null;
  },

  async choose() {
    const port = await navigator.serial.requestPort({ filters: [{ bluetoothServiceClassId: serialPortProfile }] });
    for (const other of await navigator.serial.getPorts()) {
      if (other !== port) await other.forget();
    }
    return new SerialPrinter(port, 'serial');
  },
};

class SerialPrinter implements PrinterLink {
  readonly name = null;
  readonly description = 'serial';
  private writer: WritableStreamDefaultWriter<Uint8Array> | null = null;

  constructor(
    private readonly port: SerialPort,
    readonly address: string,
  ) {}

  get isOpen(): boolean {
    return this.writer !== null && this.port.connected;
  }

  /** There is only one way in, so the strategies make no difference. */
  async open(): Promise<void> {
    // An attempt that was given up may have come through since.
    if (this.writer) return;
    // Must be given, and means nothing to a port without a wire.
    const baudRate = 9600;
    await this.port.open({ baudRate });
    this.writer = (this.port.writable as WritableStream<Uint8Array>).getWriter();
  }

  async write(bytes: Uint8Array): Promise<void> {
    await this.writer?.write(bytes);
  }

  async close(): Promise<void> {
    const writer = this.writer;
    this.writer = null;
    // A printer that takes nothing more would hold a waiting write, and with it the port, for ever.
    await writer?.abort().catch(() => undefined);
    writer?.releaseLock();
    await this.port.close();
  }
}
