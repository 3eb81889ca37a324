import { type BtStrategy, btStrategies } from '../printer.ts';
import type { PrinterFinder, PrinterLink } from './printer-link.ts';

/** The little of Web Bluetooth that printing needs; the DOM library doesn't know it. */
interface Bluetooth {
  getAvailability(): Promise<boolean>;
  requestDevice(options: {
    filters?: { namePrefix: string }[];
    acceptAllDevices?: boolean;
    optionalServices: string[];
  }): Promise<BluetoothDevice>;
  /** Missing where the browser forgets devices with the page. */
  getDevices?(): Promise<BluetoothDevice[]>;
}

interface BluetoothDevice {
  readonly id: string;
  readonly name?: string;
  readonly gatt: { readonly connected: boolean; connect(): Promise<BluetoothServer>; disconnect(): void };
}

interface BluetoothServer {
  getPrimaryService(service: string): Promise<{ getCharacteristic(characteristic: string): Promise<Channel> }>;
}

interface Channel {
  readonly properties: { readonly write: boolean; readonly writeWithoutResponse: boolean };
  writeValueWithResponse(value: Uint8Array): Promise<void>;
  writeValueWithoutResponse(value: Uint8Array): Promise<void>;
}

const bluetooth = (): Bluetooth | undefined => (navigator as { bluetooth?: Bluetooth }).bluetooth;

/** A browser that can't tell is taken at its best: connecting will show. */
export const isBluetoothAvailable = async (): Promise<boolean> => (await bluetooth()?.getAvailability()) ?? true;

const shortId = (id: string): string => `0000${id}-0000-1000-8000-00805f9b34fb`;

/** Where printers listen for text, as service and characteristic. There is no standard: each maker took its own. */
const knownChannels = [
  [shortId('18f0'), shortId('2af1')],
  [shortId('ff00'), shortId('ff02')],
  [shortId('ffe0'), shortId('ffe1')],
  [shortId('fff0'), shortId('fff2')],
  ['e7810a71-73ae-499d-8c15-faa9aef0c3f2', 'bef8d6c9-9c21-4c9e-b632-bd58c1009f9f'],
  ['49535343-fe7d-4ae5-8fa9-9fafd205e455', '49535343-8841-43f4-a8d4-ecbe34729bb3'],
  ['6e400001-b5a3-f393-e0a9-e50e24dcca9e', '6e400002-b5a3-f393-e0a9-e50e24dcca9e'],
] as const;

/** What every printer takes at once. Some lose the rest of a longer packet, and the browser doesn't tell who. */
const packetLength = 20;

const addressPrefix = 'ble:';
export const isLowEnergyAddress = (address: string): boolean => address.startsWith(addressPrefix);

export const lowEnergyPrinters: PrinterFinder = {
  isSupported: () => bluetooth() !== undefined,

  async find(address) {
    const devices = (await bluetooth()?.getDevices?.()) ?? [];
    const device = devices.find(({ id }) => addressPrefix + id === address);
    return device ? new LowEnergyPrinter(device) : null;
  },

  async choose(name) {
    const which = name ? { filters: [{ namePrefix: name }] } : { acceptAllDevices: true };
    const optionalServices = knownChannels.map(([service]) => service);
    return new LowEnergyPrinter(await (bluetooth() as Bluetooth).requestDevice({ ...which, optionalServices }));
  },
};

class LowEnergyPrinter implements PrinterLink {
  readonly address: string;
  readonly name: string | null;
  readonly description = 'low energy';
  private way: WayIn | null = null;

  constructor(private readonly device: BluetoothDevice) {
    this.address = addressPrefix + device.id;
    this.name = device.name ?? null;
  }

  get isOpen(): boolean {
    return this.way !== null && this.device.gatt.connected;
  }

  /** The first strategy takes the best way into this printer, the second the next best, and so on. */
  async open(strategy: BtStrategy): Promise<void> {
    const ways = await findWaysIn(await this.device.gatt.connect());
    const way = ways[btStrategies.indexOf(strategy)];
    if (!way) throw new Error(`only ${ways.length} ways in`);
    this.way = way;
  }

  async write(bytes: Uint8Array): Promise<void> {
    for (let start = 0; start < bytes.length; start += packetLength) {
      const packet = bytes.slice(start, start + packetLength);
      if (this.way?.answers) await this.way.channel.writeValueWithResponse(packet);
      else await this.way?.channel.writeValueWithoutResponse(packet);
    }
  }

  async close(): Promise<void> {
    this.way = null;
    this.device.gatt.disconnect();
  }
}

interface WayIn {
  channel: Channel;
  answers: boolean;
}

/** Those that answer come first: without an answer, nobody knows whether a packet has arrived. */
async function findWaysIn(server: BluetoothServer): Promise<WayIn[]> {
  const found = await Promise.allSettled(
    knownChannels.map(async ([service, characteristic]) =>
      (await server.getPrimaryService(service)).getCharacteristic(characteristic),
    ),
  );
  const channels = found.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []));
  const answering = channels.filter(({ properties }) => properties.write);
  const silent = channels.filter(({ properties }) => properties.writeWithoutResponse);
  return [
    ...answering.map((channel) => ({ channel, answers: true })),
    ...silent.map((channel) => ({ channel, answers: false })),
  ];
}
