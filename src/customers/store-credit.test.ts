import { beforeEach, expect, test } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addCustomerCredit, customerCreditBalance, freeCreditBalance } from './store-credit.ts';

let store: TestStore;
let ani: string;
beforeEach(() => {
  store = openWorkshop();
  ani = addCustomer(store, 'Ani');
});

const book = (customerId: string, amount: number) =>
  addCustomerCredit(store.context, { customerId, amount, kind: 'ADJUST', refType: 'sale', note: '' });

test('the whole balance can be spent and not one Rupiah more', () => {
  book(ani, 12_500);
  expect(() => book(ani, -12_501)).toThrow(
    expect.objectContaining({ code: 'INSUFFICIENT_CREDIT', message: 'Saldo pelanggan tidak cukup (sisa Rp 12.500)' }),
  );
  expect(() => book(ani, 0)).toThrow('Nominal saldo tidak valid');
  expect(book(ani, -12_500)).toBe(0);
  expect(customerCreditBalance(store.database, ani)).toBe(0);
});

test('money comes back to a balance that two devices have overdrawn', () => {
  book(ani, 1);
  store.database.execute('UPDATE customer_credits SET amount = -40000');
  expect(book(ani, 15_000)).toBe(-25_000);
});

test('a merged customer spends from the balance of the one who goes on', async () => {
  const double = addCustomer(store, 'Ani 2');
  book(double, 1_000);
  updateWhere(store.database, 'customers', { merged_into: ani }, 'id = ?', [double]);
  book(ani, 500);

  expect(book(double, -1_200)).toBe(300);
  expect(await store.call.customers.getCustomer(ani)).toMatchObject({ credit: 300 });
  expect(store.database.selectOne('SELECT customer_id FROM customer_credits WHERE amount < 0')).toEqual({
    customer_id: ani,
  });
});

test('deposits for work that is neither paid nor picked up are not free to spend', () => {
  book(ani, 100_000);
  const order = (id: string, status: string, deposit_amount: number, prepaid_sale_id: string | null = null) => {
    const stamps = { received_at: '', created_at: '', updated_at: '' };
    const row = { id, number: id, kind: 'WORKSHOP', customer_id: ani, status, deposit_amount, prepaid_sale_id };
    insertRow(store.database, 'service_orders', { ...row, ...stamps });
  };
  order('waiting', 'RECEIVED', 30_000);
  order('done', 'PICKED_UP', 20_000);
  order('paid', 'READY', 25_000, 'sale');
  expect(freeCreditBalance(store.database, ani)).toBe(70_000);
  order('big', 'READY', 90_000);
  expect(freeCreditBalance(store.database, ani)).toBe(0);
});
