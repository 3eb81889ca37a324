import { beforeEach, expect, test } from 'vitest';
import { addCustomer } from '../testing/test-customers.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { newCustomerFromSearch } from './new-customer-from-search.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

test.each(['0812 345 678', '+62 812-345-678', '62812345678', '812345678', '(0812) 345.678', '0812345678 (istri)'])(
  '"%s" is recognised as the same number',
  async (phone) => {
    const ani = addCustomer(store, 'Ani', { phone });
    expect(await store.call.customers.findCustomerWithSamePhone('0812-345-678')).toMatchObject({ id: ani });
    expect(await store.call.customers.findCustomerWithSamePhone('0812-345-678', ani)).toBeNull();
    expect(await store.call.customers.findCustomerWithSamePhone('0812-345-679')).toBeNull();
  },
);

test('short numbers belong to nobody in particular', async () => {
  addCustomer(store, 'Ani', { phone: '12345' });
  addCustomer(store, 'Budi', { phone: '12345' });
  expect(await store.call.customers.findCustomerWithSamePhone('12345')).toBeNull();
  expect(await store.call.customers.findDuplicatePhoneCustomers()).toEqual([]);
});

test('the list tells who shares a number with whom, also to those who see it masked', async () => {
  addCustomer(store, 'Ani', { phone: '0812345678', created_at: '2026-01-01' });
  addCustomer(store, 'Ani S', { phone: '+62812345678', created_at: '2026-01-02' });
  addCustomer(store, 'Budi', { phone: '0857222333', created_at: '2026-01-03' });
  const wanted = { search: '', limit: 30 };
  const expected = [
    { name: 'Budi', samePhoneAs: null },
    { name: 'Ani S', samePhoneAs: 'Ani' },
    { name: 'Ani', samePhoneAs: 'Ani S' },
  ];
  expect(await store.call.customers.loadCustomerList(wanted)).toMatchObject(expected);
  workAs(store, addStaff(store, 'Gani', 'GUDANG'));
  expect(await store.call.customers.loadCustomerList(wanted)).toMatchObject(expected);
  expect((await store.call.customers.findDuplicatePhoneCustomers()).map(({ name }) => name)).toEqual(['Ani', 'Ani S']);
});

test.each([
  [' +62 812-345 ', { name: '', phone: '+62 812-345' }],
  ['\u202a+62 812\u2011345\u202c', { name: '', phone: '+62 812-345' }],
  ['Budi 2', { name: 'Budi 2', phone: '' }],
  ['', { name: '', phone: '' }],
])('searching "%s" in vain starts the new customer as %j', (text, customer) => {
  expect(newCustomerFromSearch(text)).toEqual(customer);
});
