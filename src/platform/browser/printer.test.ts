/*
 * Runs BrowserPrinterPort against fakes of the browser's serial and Bluetooth interfaces, put in
 * place as the global navigator. The stub must come before the port is made, because the port
 * works out its kinds when constructed. Then choose or requestPermission stores a link under an
 * address, connect opens the link of that address, and write sends the bytes in chunks. The fakes
 * record what arrives, to be compared with what was sent.
 */
import { expect, test, vi } from 'vitest';
import { BrowserPrinterPort } from './printer.ts';

const connectTo = (address: string) => ({
  address,
  strategies: ['insecure', 'secure'] as const,
  timeoutMs: 60_000,
  settleMs: 0,
  fallbackSettleMs: 0,
});

/**
 * In chunks of 256 this makes three parts of 256, 256 and 88 bytes, so the loop in write runs past
 * its first pause and ends on a short part.
 */
const bytes = Uint8Array.from({ length: 600 }, (_, index) => index % 256);
const writeAll = { bytes, chunk: 256, pauseMs: 0, timeoutMs: 60_000 };

/** A serial port as the browser gives it; a jammed one takes nothing more until its stream is aborted. */
class FakeSerialPort {
  connected = true;
  jammed = false;
  received: number[] = [];
  /**
   * Null while the port is closed, which is how open tells a second opening.
   */
  writable: WritableStream<Uint8Array> | null = null;
  forget = vi.fn(async () => undefined);

  async open() {
    if (this.writable) throw new DOMException('The port is already open.', 'InvalidStateError');
    this.writable = new WritableStream({
      write: (chunk, { signal }) => {
        // Settles only through the abort signal: a link that didn't abort its writer would wait
        // here for ever.
        if (this.jammed) return new Promise((_, reject) => signal.addEventListener('abort', reject));
        this.received.push(...chunk);
      },
    });
  }

  async close() {
    // The writer's lock must be released first; otherwise writable stays set and the next open
    // fails.
    if (this.writable?.locked) throw new TypeError('Cannot cancel a locked stream');
    this.writable = null;
  }
}

function stubSerial(ports: FakeSerialPort[], chosen?: FakeSerialPort) {
  const requestPort = vi.fn(async () => chosen);
  const serial = { getPorts: async () => ports, requestPort };
  vi.stubGlobal('navigator', { serial, userActivation: { isActive: true } });
  return requestPort;
}

test('a classic printer is the only port that the browser keeps, and is found again without asking', async () => {
  const [former, printer] = [new FakeSerialPort(), new FakeSerialPort()];
  stubSerial([former, printer], printer);
  const port = new BrowserPrinterPort();
  expect(port.kinds).toEqual(['classic']);
  expect(await port.choose('classic')).toEqual({ address: 'serial', name: null });
  // Choosing forgets the other ports, since find later takes the first one that getPorts gives.
  expect([former.forget.mock.calls.length, printer.forget.mock.calls.length]).toEqual([1, 0]);

  const requestPort = stubSerial([printer]);
  const afterRestart = new BrowserPrinterPort();
  expect(await afterRestart.requestPermission({ address: 'serial', name: null })).toBe('granted');
  expect(requestPort).not.toHaveBeenCalled();
  expect(await afterRestart.connect(connectTo('serial'))).toMatchObject({ ok: true, strategy: 'insecure' });
  expect(await afterRestart.write(writeAll)).toEqual({ ok: true });
  expect(printer.received).toEqual([...bytes]);
});

test('a jammed printer is given up in time and can be reached again', async () => {
  const printer = new FakeSerialPort();
  stubSerial([printer]);
  const port = new BrowserPrinterPort();
  await port.requestPermission({ address: 'serial', name: null });
  await port.connect(connectTo('serial'));
  printer.jammed = true;
  // The first part never finishes, so after 100 ms the limit rejects and no byte counts as
  // written.
  expect(await port.write({ ...writeAll, timeoutMs: 100 })).toMatchObject({
    ok: false,
    written: 0,
    error: expect.stringMatching('Timeout'),
  });
  // Without this the link would keep its writer, open would return early and the next write would
  // queue behind the hanging one.
  await port.disconnect();
  expect(port.isConnected()).toBe(false);
  printer.jammed = false;
  expect(await port.connect(connectTo('serial'))).toMatchObject({ ok: true });
  expect(await port.write(writeAll)).toEqual({ ok: true });
});

test('a low-energy printer that the browser forgot is asked for by name, and gets small packets', async () => {
  const packets: Uint8Array[] = [];
  const channel = {
    properties: { write: true, writeWithoutResponse: true },
    writeValueWithResponse: async (packet: Uint8Array) => void packets.push(packet),
  };
  const getPrimaryService = async (service: string) => {
    if (!service.startsWith('000018f0')) throw new DOMException('no such service', 'NotFoundError');
    return { getCharacteristic: async () => channel };
  };
  const gatt = { connected: true, connect: async () => ({ getPrimaryService }), disconnect: vi.fn() };
  const requestDevice = vi.fn(async () => ({ id: 'new', name: 'RPP02N', gatt }));
  const userActivation = { isActive: false };
  vi.stubGlobal('navigator', { bluetooth: { requestDevice }, userActivation });

  const port = new BrowserPrinterPort();
  const saved = { address: 'ble:old', name: 'RPP02N' };
  // Without a tap askUser answers before it opens the browser's list, so requestDevice isn't
  // called yet.
  expect(await port.requestPermission(saved)).toBe('denied');
  userActivation.isActive = true;
  expect(await port.requestPermission(saved)).toBe('granted');
  expect(requestDevice).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ filters: [{ namePrefix: 'RPP02N' }] }),
  );
  // The device now has another id, but its link was stored under the saved address, which
  // therefore still connects.
  await port.connect(connectTo('ble:old'));
  expect(await port.write(writeAll)).toEqual({ ok: true });
  expect(packets.flatMap((packet) => [...packet])).toEqual([...bytes]);
  // The port hands over up to 256 bytes at a time, so the cut to 20 happens in the link below it.
  expect(Math.max(...packets.map((packet) => packet.length))).toBe(20);
});
