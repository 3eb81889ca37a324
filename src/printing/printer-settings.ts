import { trimOrNull } from '../core/texts.ts';

/** How QR codes reach the paper: drawn by the printer itself or sent as an image. */
export type QrMode = 'native' | 'image';

/** When a printed receipt opens the cash drawer, with the words of the settings screen. */
export const drawerKickLabels = {
  off: 'Mati',
  cashOnly: 'Hanya saat bayar tunai',
  everyOriginal: 'Setiap cetak struk asli',
} as const;

export type DrawerKick = keyof typeof drawerKickLabels;

/** The one receipt printer of this device. */
export interface MobilePrinterSettings {
  /** Names the printer towards `PrinterPort`; null or empty while none is chosen. */
  mac: string | null;
  name: string | null;
  widthMm: number;
  qrMode: QrMode;
  drawerKick: DrawerKick;
  /** Print the work order by itself when a vehicle comes in. */
  autoPrintTicket: boolean;
}

export type ChosenPrinter = MobilePrinterSettings & { mac: string };

export const hasPrinter = (settings: MobilePrinterSettings): settings is ChosenPrinter => Boolean(settings.mac);

/** How many characters fit on a line; every document is laid out for it. */
export const receiptColumns = (settings: Pick<MobilePrinterSettings, 'widthMm'>): number =>
  settings.widthMm < 80 ? 32 : 48;

export const printerDisplayName = (settings: Pick<MobilePrinterSettings, 'name'>): string | null =>
  trimOrNull(settings.name);

/** "RPP02N · 58 mm" */
export const printerStateText = (settings: MobilePrinterSettings): string =>
  hasPrinter(settings) ? `${printerDisplayName(settings) ?? 'Printer'} · ${settings.widthMm} mm` : 'Belum diatur';

/** What a screen says after printing; null when there is no printer. */
export function printedOnMessage(settings: MobilePrinterSettings, what = 'Struk'): string | null {
  return hasPrinter(settings) ? `${what} tercetak di ${printerDisplayName(settings) ?? 'printer'}` : null;
}

const printerNames =
  /print|\bpos\b|pos-?\d|mpt|mtp|rpp|ptp|thermal|termal|struk|receipt|kasir|\b(58|80)\s?(mm)?\b|xprinter|xp-|eppos|panda|zjiang|goojprt|epson|tm-|bixolon|sewoo|hprt|rongta|iware|munbyn|peripage|cashino|sunmi|inner|blueprint|zebra|\bbt-?\d|qs-?\d|spp/i;

/** A guess from the name of a Bluetooth device, to warn who taps on headphones. */
export const looksLikePrinter = (deviceName: string): boolean => printerNames.test(deviceName);
