import { expect, test } from 'vitest';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('the sample is the newest receipt that its reader may see', async () => {
  const store = openWorkshop();
  const preview = () => store.call.sales.loadReceiptPreview();
  const withoutSale = await preview();
  expect(withoutSale).toMatch(/^ +Bengkel Maju\n-{32}\n +Garansi servis.+ini\.\n\nUsahamu juga bisa pakai Kovani\./s);

  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  const { number } = await sell(store, [[oil, 1_000]]);
  const voided = await sell(store, [[oil, 1_000]]);
  await store.call.sales.voidSale(voided.saleId, 'Salah');
  expect(await preview()).toContain(number);

  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect(await preview()).toBe(withoutSale);
  const elsewhere = JSON.stringify([addOutlet(store, 'Timur')]);
  workAs(store, addStaff(store, 'Dewi', 'CASHIER', { location_ids_json: elsewhere }));
  expect(await preview()).not.toContain(number);
});
