import { AppError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import type { SharedText } from '../platform/share.ts';
import type { PrintJob } from './print-jobs.ts';
import {
  type ChosenPrinter,
  type DrawerKick,
  hasPrinter,
  type MobilePrinterSettings,
  printerDisplayName,
  receiptColumns,
} from './printer-settings.ts';
import { encodeReceipt } from './receipt-bytes.ts';
import { type ReceiptLine, receiptLinesToText } from './receipt-lines.ts';

const settingKey = 'printer.mobile';

const storedDrawerKicks: Readonly<Record<DrawerKick, string>> = {
  off: 'OFF',
  cashOnly: 'CASH',
  everyOriginal: 'EVERY',
};

export function loadMobilePrinterSettings({ database }: RequestContext): MobilePrinterSettings {
  const stored = readSetting<Record<string, unknown>>(database, settingKey) ?? {};
  const kicks = Object.keys(storedDrawerKicks) as DrawerKick[];
  return {
    mac: readField(stored, 'mac', 'string'),
    name: readField(stored, 'name', 'string'),
    widthMm: readField(stored, 'widthMm', 'number') ?? 58,
    qrMode: stored.qrMode === 'NATIVE' ? 'native' : 'image',
    drawerKick: kicks.find((kick) => storedDrawerKicks[kick] === stored.drawerKick) ?? 'cashOnly',
    autoPrintTicket: readField(stored, 'autoPrintTicket', 'boolean') ?? true,
  };
}

/** Null when the record doesn't have the field; a value of another type means that the record is damaged. */
function readField<Type extends keyof FieldTypes>(
  stored: Record<string, unknown>,
  key: string,
  type: Type,
): FieldTypes[Type] | null {
  const value = stored[key] ?? null;
  if (value !== null && typeof value !== type) throw new TypeError(`${settingKey}: ${key} is not a ${type}`);
  return value as FieldTypes[Type] | null;
}

interface FieldTypes {
  string: string;
  number: number;
  boolean: boolean;
}

export function saveMobilePrinterSettings({ database }: RequestContext, settings: MobilePrinterSettings): void {
  const { mac, name, widthMm, autoPrintTicket, qrMode, drawerKick } = settings;
  writeSetting(database, settingKey, {
    mac,
    name,
    widthMm,
    autoPrintTicket,
    qrMode: qrMode === 'native' ? 'NATIVE' : 'IMAGE',
    drawerKick: storedDrawerKicks[drawerKick],
  });
}

export function requirePrinter(context: RequestContext): ChosenPrinter {
  const settings = loadMobilePrinterSettings(context);
  if (!hasPrinter(settings)) throw new AppError('NO_PRINTER', 'Printer belum diatur. Buka Pengaturan → Printer.');
  return settings;
}

/** The job that prints the lines. The screen which asked for it sends it with `PrintJobs`. */
export function printLines(context: RequestContext, lines: readonly ReceiptLine[], kickDrawer = false): PrintJob {
  const settings = requirePrinter(context);
  return {
    address: settings.mac,
    printerName: printerDisplayName(settings),
    bytes: encodeReceipt(lines, kickDrawer, settings.qrMode, settings.widthMm),
  };
}

export function printTextLines(context: RequestContext, lines: readonly ReceiptLine[], subject: string): SharedText {
  return { subject, text: receiptLinesToText(lines, receiptColumns(loadMobilePrinterSettings(context))) };
}
