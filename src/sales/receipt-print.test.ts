import { expect, test } from 'vitest';
import type { DrawerKick } from '../printing/printer-settings.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { openWorkshop } from '../testing/test-store.ts';

async function sellOil(method: 'CASH' | 'TRANSFER') {
  const store = openWorkshop();
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  const { saleId, number } = await sell(store, [[oil, 1000]], { payments: [{ method, amount: 50_000 }] });
  return { ...store, saleId, number };
}

test('a receipt goes out as text until there is a printer', async () => {
  const { call, saleId, number } = await sellOil('CASH');
  const receipt = await call.sales.loadSaleReceipt(saleId);
  expect(receipt).toMatchObject({ subject: `Struk ${number}`, print: null });
  expect(receipt.text).toMatch(/^TOTAL: Rp50\.000$/m);

  await call.printing.saveMobilePrinterSettings({
    ...(await call.printing.loadMobilePrinterSettings()),
    mac: 'serial',
    name: 'RPP02N',
  });
  const { print } = await call.sales.loadSaleReceipt(saleId);
  expect(print).toMatchObject({ doneText: 'Struk tercetak di RPP02N', job: { address: 'serial' } });
  await expect(call.sales.loadSaleReceipt('?')).rejects.toMatchObject({
    code: 'NOT_FOUND',
    message: 'Transaksi tidak ditemukan',
  });
});

test.each<[DrawerKick, 'CASH' | 'TRANSFER', object, boolean]>([
  ['cashOnly', 'CASH', {}, true],
  ['cashOnly', 'CASH', { copy: true }, false],
  ['cashOnly', 'TRANSFER', {}, false],
  ['cashOnly', 'TRANSFER', { cashAmount: 1 }, true],
  ['off', 'CASH', { cashAmount: 1 }, false],
  ['everyOriginal', 'TRANSFER', {}, true],
  ['everyOriginal', 'CASH', { copy: true }, false],
])('with the drawer on %s, a receipt for %s %o opens it: %s', async (drawerKick, method, request, opens) => {
  const { call, saleId } = await sellOil(method);
  await call.printing.saveMobilePrinterSettings({
    ...(await call.printing.loadMobilePrinterSettings()),
    mac: 'serial',
    drawerKick,
  });
  const { print } = await call.sales.loadSaleReceipt(saleId, request);
  const openDrawer = [27, 112, 0, 25, 250];
  expect([...(print?.job.bytes ?? [])].join().includes(openDrawer.join())).toBe(opens);
});
