import { beforeEach, expect, test, vi } from 'vitest';
import type { BtPermission, ConnectRequest, PrinterPort, WriteRequest } from '../platform/printer.ts';
import { PrintJobs } from './print-jobs.ts';

/** A printer that does what each test tells it and notes what it is asked. */
class FakePort implements PrinterPort {
  readonly kinds = ['classic'] as const;
  permission: BtPermission = 'granted';
  isOn = true;
  reachable = true;
  failingWrites = 0;
  readonly steps: string[] = [];
  readonly connects: ConnectRequest[] = [];
  readonly writes: WriteRequest[] = [];
  private open = false;

  choose = async () => (this.permission === 'granted' ? { address: 'serial', name: null } : this.permission);
  requestPermission = async () => this.permission;
  enabled = async () => this.isOn;
  isConnected = () => this.open;

  async connect(request: ConnectRequest) {
    this.steps.push('connect');
    this.connects.push(request);
    this.open = this.reachable;
    const strategy = request.strategies[0] as 'insecure';
    return this.reachable
      ? { ok: true as const, strategy, error: null, device: 'serial' }
      : { ok: false as const, error: 'NetworkError: no answer', device: 'serial' };
  }

  async write(request: WriteRequest) {
    this.steps.push('write');
    this.writes.push(request);
    if (this.failingWrites === 0) return { ok: true as const };
    this.failingWrites--;
    return { ok: false as const, written: 256, error: 'lost' };
  }

  async disconnect() {
    if (this.open) this.steps.push('disconnect');
    this.open = false;
  }

  async pause(milliseconds: number) {
    this.steps.push(`pause ${milliseconds}`);
    vi.setSystemTime(Date.now() + milliseconds);
  }
}

let port: FakePort;
let jobs: PrintJobs;

beforeEach(() => {
  port = new FakePort();
  jobs = new PrintJobs(port);
});

const send = (printerName: string | null = 'RPP02N', isAlone = true) =>
  jobs.sendPrintJob({ address: 'serial', printerName, isAlone, bytes: new Uint8Array(1000) });

const strategiesTried = () => port.connects.map(({ strategies }) => strategies.join(' '));

test('a second job uses the open connection, in its turn', async () => {
  await Promise.all([send(), send()]);
  expect(port.steps).toEqual(['connect', 'write', 'write']);
  expect(port.connects).toMatchObject([{ address: 'serial', timeoutMs: 8000, settleMs: 450, fallbackSettleMs: 900 }]);
  expect(port.writes[0]).toMatchObject({ chunk: 256, pauseMs: 10, timeoutMs: 18_000 });
});

test('a lost connection is made anew, and its strategy stays the first choice', async () => {
  await send();
  port.failingWrites = 1;
  port.steps.length = 0;
  await send();
  expect(port.steps).toEqual(['write', 'disconnect', 'pause 700', 'connect', 'write']);
  expect(port.connects[1]).toMatchObject({ strategies: ['insecure', 'secure', 'channel1'], settleMs: 900 });
});

test('what fails on a new connection is tried last, and what prints is remembered', async () => {
  port.failingWrites = 1;
  await send();
  await port.disconnect();
  await send();
  expect(strategiesTried()).toEqual([
    'insecure secure channel1',
    'secure channel1 insecure',
    'secure insecure channel1',
  ]);
  await port.disconnect();
  port.failingWrites = 1;
  await send();
  expect(strategiesTried().at(-1)).toBe('channel1 insecure secure');
});

test('after two failed writes the user hears what to do, and the next job starts anew', async () => {
  await send();
  port.failingWrites = 2;
  await expect(send()).rejects.toMatchObject({
    code: 'PRINT_FAILED',
    message:
      'Gagal mengirim ke printer RPP02N walau sudah dicoba 2 kali. Matikan lalu nyalakan printer, cek kertas dan baterai, lalu cetak ulang.',
    details:
      'dev serial | #1 insecure (sambungan lama): tulis 256/1000 B gagal: lost | #2 insecure: tulis 256/1000 B gagal: lost',
  });
  expect(port.isConnected()).toBe(false);
  await send();
});

test('a printer out of reach is not tried twice', async () => {
  port.reachable = false;
  await expect(send(null)).rejects.toMatchObject({
    code: 'PRINTER_OFFLINE',
    message:
      'Printer tidak bisa dihubungi. Pastikan printer menyala, dekat dengan HP, dan tidak sedang tersambung ke HP lain.',
    details: 'dev serial | sambung gagal: NetworkError: no answer',
  });
  expect(port.steps).toEqual(['connect']);
});

test.each([
  [
    { permission: 'denied' as const },
    'BT_PERMISSION',
    'Izin Bluetooth belum diberikan. Coba lagi lalu pilih Izinkan, atau aktifkan di Pengaturan HP → Aplikasi → Kovani Bengkel → Izin → Perangkat sekitar.',
  ],
  [
    { permission: 'blocked' as const },
    'BT_PERMISSION',
    'Izin Bluetooth ditolak. Aktifkan di Pengaturan HP → Aplikasi → Kovani Bengkel → Izin → Perangkat sekitar.',
  ],
  [{ isOn: false }, 'BT_OFF', 'Bluetooth HP mati. Nyalakan Bluetooth lalu coba lagi.'],
])('nothing is sent with %o', async (state, code, message) => {
  Object.assign(port, state);
  await expect(send()).rejects.toMatchObject({ code, message });
  expect(port.steps).toEqual([]);
});

test('phones that share a printer let go of it after a rest, and wait for each other', async () => {
  vi.useFakeTimers();
  await send('RPP02N', false);
  await vi.advanceTimersByTimeAsync(9000);
  await send('RPP02N', false);
  await vi.advanceTimersByTimeAsync(9000);
  expect(port.isConnected()).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(port.isConnected()).toBe(false);

  port.reachable = false;
  port.steps.length = 0;
  await expect(send('RPP02N', false)).rejects.toMatchObject({ code: 'PRINTER_OFFLINE' });
  expect(port.steps).toHaveLength(31);
  const printed = send('RPP02N', false);
  port.reachable = true;
  await printed;
});

test('a printer that hangs can be replaced at once, and its papers are said to be missing', async () => {
  port.write = () =>
    new Promise((resolve) => {
      port.disconnect = async () => resolve({ ok: false, written: 0, error: 'closed' });
    });
  const papers = Promise.allSettled([send(), send()]);
  await vi.waitUntil(() => port.steps.includes('connect'));
  expect(await jobs.choosePrinter('classic')).toEqual({ address: 'serial', name: null });
  const reason = { code: 'PRINT_FAILED', message: 'Cetakan berhenti karena printer diganti. Cetak ulang.' };
  expect(await papers).toMatchObject([{ reason }, { reason }]);
  expect(port.steps).toEqual(['connect']);
});

test('choosing another printer lets go of the present one', async () => {
  await send();
  expect(await jobs.choosePrinter('classic')).toEqual({ address: 'serial', name: null });
  await send();
  expect(port.steps).toEqual(['connect', 'write', 'disconnect', 'connect', 'write']);
  port.permission = 'denied';
  expect(await jobs.choosePrinter('classic')).toBeNull();
});
