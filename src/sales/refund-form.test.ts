import { expect, test } from 'vitest';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods, addService, unitId } from '../testing/test-products.ts';
import { sell, takeBack } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('the form shows what is left, and what the chosen goods are worth', async () => {
  const store = openWorkshop();
  const { call, database } = store;
  const sale = await sell(
    store,
    [
      [addGoods(store, { name: 'Oli', sellPrice: 50_000, unitId: unitId(store, 'l') }), 2_000],
      [addService(store, 'Ganti oli', 20_000), 1_000],
    ],
    {
      customerId: addCustomer(store, 'Budi'),
      payments: [{ method: 'CASH', amount: 90_000 }],
    },
  );
  const { saleId, number, itemIds } = sale;
  const chosen = (qtyMilli: number) => [{ saleItemId: String(itemIds[0]), qtyMilli, restock: true }];
  await takeBack(store, sale, { 0: 250 });
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));

  expect(await call.sales.loadRefundForm(saleId, chosen(1_000))).toMatchObject({
    number,
    customerName: 'Budi',
    grandTotal: 120_000,
    refundedTotal: 12_500,
    openDebt: 17_500,
    needsApproval: true,
    lines: [
      { name: 'Oli', boughtMilli: 2_000, leftMilli: 1_750, unit: 'l', isFractional: true, canRestock: true },
      { name: 'Ganti oli', boughtMilli: 1_000, leftMilli: 1_000, canRestock: false },
    ],
    preview: { total: 50_000, receivableCredit: 17_500, refundedAmount: 32_500 },
  });
  const preview = async (qtyMilli: number) => (await call.sales.loadRefundForm(saleId, chosen(qtyMilli))).preview;
  expect(await preview(1_751)).toEqual({ problem: 'Jumlah retur Oli melebihi sisa (1.75)' });
  database.execute('DELETE FROM stock_movements');
  expect((await call.sales.loadRefundForm(saleId, [])).lines.map(({ canRestock }) => canRestock)).toEqual([
    false,
    false,
  ]);
});
