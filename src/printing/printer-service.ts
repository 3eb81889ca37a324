import * as v from 'valibot';
import { hasWorkedElsewhere } from '../core/audit.ts';
import { AppError } from '../core/errors.ts';
import { orNull } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { daysAgo } from '../core/time.ts';
import type { PrintJob } from './print-jobs.ts';
import {
  type ChosenPrinter,
  type DrawerKick,
  hasPrinter,
  type MobilePrinterSettings,
  printerDisplayName,
} from './printer-settings.ts';
import { encodeReceipt } from './receipt-bytes.ts';
import type { ReceiptLine } from './receipt-lines.ts';

const settingKey = 'printer.mobile';

const storedDrawerKicks: Readonly<Record<DrawerKick, string>> = {
  off: 'OFF',
  cashOnly: 'CASH',
  everyOriginal: 'EVERY',
};

const printerShape = v.object({
  mac: orNull(v.string()),
  name: orNull(v.string()),
  widthMm: v.fallback(v.number(), 58),
  qrMode: orNull(v.string()),
  drawerKick: orNull(v.string()),
  autoPrintTicket: v.fallback(v.boolean(), true),
});

export function loadMobilePrinterSettings({ database }: RequestContext): MobilePrinterSettings {
  const stored = readSetting(database, settingKey, printerShape);
  const kicks = Object.keys(storedDrawerKicks) as DrawerKick[];
  return {
    ...stored,
    qrMode: stored.qrMode === 'NATIVE' ? 'native' : 'image',
    drawerKick: kicks.find((kick) => storedDrawerKicks[kick] === stored.drawerKick) ?? 'cashOnly',
  };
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

/** The job that prints the lines. */
export function printLines(context: RequestContext, lines: readonly ReceiptLine[], kickDrawer = false): PrintJob {
  const { qrMode, widthMm } = requirePrinter(context);
  return printJob(context, encodeReceipt(lines, kickDrawer, qrMode, widthMm));
}

/** The screen which asked for a job sends it with `PrintJobs`. */
export function printJob(context: RequestContext, bytes: Uint8Array): PrintJob {
  const printer = requirePrinter(context);
  return {
    address: printer.mac,
    printerName: printerDisplayName(printer),
    isAlone: !hasWorkedElsewhere(context.database, daysAgo(30)),
    bytes,
  };
}
