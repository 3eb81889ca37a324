import type { BtStrategy } from '../printer.ts';
import type { PrinterFinder, PrinterLink } from './printer-link.ts';

/** The little of Web Bluetooth that printing needs; the DOM library doesn't know it. */
interface Bluetooth {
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

/** Null in a browser without Web Bluetooth. */
const bluetooth = (): Bluetooth | null => (navigator as { bluetooth?: Bluetooth }).bluetooth ?? null;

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

export const lowEnergyAddress = (id: string): string => `ble:${id}`;

export const lowEnergyPrinters: PrinterFinder = {
  isSupported: () => bluetooth() !== null,

  async find(address) {
    const devices = (await bluetooth()?.getDevices?.()) ?? [];
    const device = devices.find(({ id }) => lowEnergyAddress(id) === address);
    return device ? new LowEnergyPrinter(device) : null;
  },

  async choose(name) {
    const which = name ? { filters: [{ namePrefix: name }] } : { acceptAllDevices: true };
    const optionalServices = knownChannels.map(([service]) => service);
    return new LowEnergyPrinter(await (bluetooth() as Bluetooth).requestDevice({ ...which, optionalServices }));
  },
};
