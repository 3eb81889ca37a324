import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { erasedName } from '../customers/erased-customers.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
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

test('what a balance has paid at the till begins with the balance; a deposit was money', async () => {
  const store = openWorkshop();
  const { call, context, database } = store;
  const customerId = addCustomer(store, 'Siti');
  addCustomerCredit(context, { customerId, amount: 90_000, kind: 'TOPUP', refType: 'topup', note: '' });
  const oil = addGoods(store, { name: 'Oli', sellPrice: 100_000 });
  const paidWith = (amount: number) =>
    sell(store, [[oil, 1_000]], { customerId, payments: [{ method: 'STORE_CREDIT', amount }] });
  const [most, little] = [await paidWith(70_000), await paidWith(20_000)];
  const debt = database.selectOne<{ id: string }>('SELECT id FROM receivables WHERE sale_id = ?', [little.saleId]);
  await call.receivables.payReceivable({ receivableId: String(debt?.id), amount: 80_000, method: 'CASH', note: '' });
  const order = addOrder(store, { customer_id: customerId, status: 'READY' });
  addOrderLine(store, order);
  await call.serviceOrders.receiveDownPayment(order, { amount: 50_000, method: 'CASH' });
  const { sale: fetched } = await call.serviceOrders.pickUpOrder(order, pickup(0, { payments: [] }));
  const usualMethods = () =>
    Promise.all(
      [most, little, fetched].map(
        async (sale) => (await call.sales.loadRefundForm(sale?.saleId ?? '', [])).usualMethod,
      ),
    );
  expect(await usualMethods()).toEqual(['STORE_CREDIT', 'CASH', 'CASH']);
  updateWhere(database, 'customers', { name: erasedName }, 'id = ?', [customerId]);
  expect(await usualMethods()).toEqual(['CASH', 'CASH', 'CASH']);
});

test('a transfer that never came can become a debt, once it is too late for a void', async () => {
  const store = openWorkshop();
  const { call, database } = store;
  const oil = addGoods(store, { name: 'Oli', sellPrice: 100_000 });
  const paidWith = (cash: number) =>
    sell(store, [[oil, 1_000]], {
      payments: [
        { method: 'CASH', amount: cash },
        { method: 'TRANSFER', amount: 100_000 - cash, verificationStatus: 'PENDING' },
      ],
    });
  const sales = [await paidWith(0), await paidWith(20_000)];
  const couldBecomeDebt = () =>
    Promise.all(sales.map(async ({ saleId }) => (await call.sales.loadRefundForm(saleId, [])).couldBecomeDebt));
  expect(await couldBecomeDebt()).toEqual([false, false]);
  database.execute("UPDATE shifts SET status = 'CLOSED'");
  expect(await couldBecomeDebt()).toEqual([true, false]);
  database.execute("UPDATE module_flags SET enabled = 0 WHERE key = 'finance'");
  expect(await couldBecomeDebt()).toEqual([false, false]);
});
