import * as v from 'valibot';
import { expect, test } from 'vitest';
import { readSetting, writeSetting } from '../core/settings.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { printLines } from './printer-service.ts';
import { looksLikePrinter, type MobilePrinterSettings, printedOnMessage, receiptColumns } from './printer-settings.ts';
import { receiptLine } from './receipt-lines.ts';

const lines = [receiptLine('lunas', { align: 'right' })];

test('a device without a printer has settings to start with, and shares text instead', async () => {
  const store = openWorkshop();
  const settings = await store.call.printing.loadMobilePrinterSettings();
  expect(settings).toEqual({
    mac: null,
    name: null,
    widthMm: 58,
    qrMode: 'image',
    drawerKick: 'cashOnly',
    autoPrintTicket: true,
  });
  expect(printedOnMessage(settings)).toBeNull();
  expect(() => printLines(store.context, lines)).toThrow(
    expect.objectContaining({ code: 'NO_PRINTER', message: 'Printer belum diatur. Buka Pengaturan → Printer.' }),
  );
});

test('saved settings decide how a document is printed', async () => {
  const store = openWorkshop();
  const settings: MobilePrinterSettings = {
    mac: 'serial',
    name: ' RPP02N ',
    widthMm: 80,
    qrMode: 'native',
    drawerKick: 'everyOriginal',
    autoPrintTicket: false,
  };
  await store.call.printing.saveMobilePrinterSettings(settings);
  expect(await store.call.printing.loadMobilePrinterSettings()).toEqual(settings);
  expect(JSON.stringify(readSetting(store.database, 'printer.mobile', v.unknown()))).toBe(
    '{"mac":"serial","name":" RPP02N ","widthMm":80,"autoPrintTicket":false,"qrMode":"NATIVE","drawerKick":"EVERY"}',
  );
  expect(printedOnMessage(settings, 'Nota retur')).toBe('Nota retur tercetak di RPP02N');
  expect(printedOnMessage({ ...settings, name: '  ' })).toBe('Struk tercetak di printer');
  expect(printLines(store.context, lines)).toMatchObject({ address: 'serial', printerName: 'RPP02N', isAlone: true });
  store.database.execute("UPDATE audit_logs SET device_code = 'H2'");
  expect(printLines(store.context, lines).isAlone).toBe(false);
});

test('what makes no sense in a stored record counts as missing', async () => {
  const store = openWorkshop();
  writeSetting(store.database, 'printer.mobile', { mac: '', widthMm: '80', qrMode: 'native', drawerKick: 'SOMETIMES' });
  const settings = await store.call.printing.loadMobilePrinterSettings();
  expect(settings).toMatchObject({ widthMm: 58, qrMode: 'image', drawerKick: 'cashOnly' });
  expect(printedOnMessage(settings)).toBeNull();
});

test('paper below 80 mm has 32 columns', () => {
  expect([58, 79, 80].map((widthMm) => receiptColumns({ widthMm }))).toEqual([32, 32, 48]);
});

test('printers are told from other devices by their names', () => {
  const names = ['MPT-II', 'RPP02N', 'Printer_58', 'BlueTooth Printer', 'POS-5802', 'Galaxy Buds', 'JBL Flip'];
  expect(names.filter((name) => !looksLikePrinter(name))).toEqual(['Galaxy Buds', 'JBL Flip']);
});
