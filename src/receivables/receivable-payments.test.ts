import { beforeEach, expect, test } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { updateWhere } from '../core/database/rows.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { addGoods } from '../testing/test-products.ts';
import { expectRefusals, sell } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
let customerId: string;

beforeEach(() => {
  store = openWorkshop();
  customerId = addCustomer(store, 'Tono');
});

const pay = (receivableId: string, amount: number, method = 'CASH') =>
  store.call.receivables.payReceivable({ receivableId, amount, method, note: ' ' });

test('a debt is paid off in parts, and never more than that', async () => {
  const { database, call } = store;
  const bolt = addGoods(store, { name: 'Baut', sellPrice: 1000 });
  const { saleId } = await sell(store, [[bolt, 120_000]], {
    customerId,
    payments: [{ method: 'CASH', amount: 20_000 }],
  });
  const { id } = database.selectOne('SELECT id FROM receivables') as { id: string };
  const otherDebts = 30_000;
  const other = addReceivable(store, customerId, { amount: otherDebts });
  const bank = accountForPaymentMethod(database, 'TRANSFER');
  const payment = { receivableId: 'gone', amount: 0, method: 'STORE_CREDIT', note: 'x'.repeat(501) };
  const change = (part: object) => () => Object.assign(payment, part);
  const setActive = (active: boolean) => () => updateWhere(database, 'cash_accounts', { active }, 'id = ?', [bank]);
  setActive(false)();
  await expectRefusals(store, () => call.receivables.payReceivable(payment), [
    ['VALIDATION', 'Nominal harus lebih dari 0', change({ amount: 100_001 })],
    ['VALIDATION', 'Catatan maksimal 500 karakter', change({ note: 'x'.repeat(500) })],
    [
      'INVALID',
      'Saldo pelanggan tidak bisa dipakai untuk membayar piutang. Gunakan tunai/transfer',
      change({ method: 'TRANSFER' }),
    ],
    ['INVALID', 'Akun "Rekening Bank" nonaktif', setActive(true)],
    ['NOT_FOUND', 'Piutang tidak ditemukan', change({ receivableId: id })],
    ['INVALID', 'Nominal pembayaran melebihi sisa piutang', change({ amount: 40_000 })],
  ]);
  expect(await call.receivables.payReceivable(payment)).toEqual({ remaining: 60_000, status: 'OPEN', otherDebts });
  const saleState = () => database.selectOne('SELECT due_amount, payment_status FROM sales WHERE id = ?', [saleId]);
  expect(saleState()).toEqual({ due_amount: 60_000, payment_status: 'PARTIAL' });
  expect(await pay(id, 60_000)).toEqual({ remaining: 0, status: 'PAID', otherDebts });
  expect(saleState()).toEqual({ due_amount: 0, payment_status: 'PAID' });
  await expect(pay(id, 1)).rejects.toThrow('Piutang sudah lunas atau dibatalkan');

  expect(accountBalance(database, bank)).toBe(40_000);
  const { payments, ...detail } = await call.receivables.getReceivableDetail(id);
  expect(detail).toMatchObject({ otherDebts });
  expect(payments).toMatchObject([
    { amount: 40_000, method: 'TRANSFER', note: 'x'.repeat(500), accountName: 'Rekening Bank', userName: 'Ani' },
    { amount: 60_000, method: 'CASH', note: null },
  ]);
  expect(await pay(other, otherDebts)).toEqual({ remaining: 0, status: 'PAID', otherDebts: 0 });
});

test('cash for a debt lies in a drawer, whoever takes it', async () => {
  const { call } = store;
  const debt = addReceivable(store, customerId);
  // Nobody has taken money today: the drawer opens for it.
  await pay(debt, 10_000);
  expect(await call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: 10_000 });

  const owner = store.context.session.userId;
  const cashier = addStaff(store, 'Budi', 'CASHIER');
  await call.cash.changeCashMode('SHIFT');
  // No shift is open: the money lies with whoever took it.
  await pay(debt, 1000);
  workAs(store, cashier);
  await call.cash.openShift(50_000);
  workAs(store, owner);
  await pay(debt, 20_000);
  await pay(debt, 3000, 'TRANSFER');
  workAs(store, cashier);
  expect(await call.cash.closeOwnShift(70_000, '')).toMatchObject({ cash_diff: 0 });

  workAs(store, owner);
  await call.cash.openShift(0);
  await pay(debt, 5000);
  expect(await call.cash.closeOwnShift(5000, '')).toMatchObject({ cash_diff: 0 });
});
