import { expect, test } from 'vitest';
import { openWorkshop } from '../testing/test-store.ts';
import { printerStateText } from './printer-settings.ts';

test('the drawer can be tried as soon as there is a printer', async () => {
  const { call } = openWorkshop();
  const settings = { ...(await call.printing.loadMobilePrinterSettings()), name: 'RPP02N' };
  expect(printerStateText(settings)).toBe('Belum diatur');
  await expect(call.printing.loadDrawerTest()).rejects.toMatchObject({ code: 'NO_PRINTER' });

  await call.printing.saveMobilePrinterSettings({ ...settings, mac: 'serial' });
  expect(printerStateText(await call.printing.loadMobilePrinterSettings())).toBe('RPP02N · 58 mm');
  expect(await call.printing.loadDrawerTest()).toEqual({
    job: { address: 'serial', printerName: 'RPP02N', isAlone: true, bytes: Uint8Array.of(27, 64, 27, 112, 0, 25, 250) },
    doneText: 'Perintah buka laci dikirim ke RPP02N',
  });
});
