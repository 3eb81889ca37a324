import { beforeEach, expect, test } from 'vitest';
import { addCustomer } from '../testing/test-customers.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const found = async (text: string) => (await store.call.customers.searchCustomers(text, 30)).map(({ name }) => name);

test('customers are found by whatever somebody remembers of them', async () => {
  addCustomer(store, 'Budi 2', { phone: '0812-3456-789', code: 'PLG-7', flags_json: '{', created_at: '2026-01-01' });
  const ani = addCustomer(store, 'ani', { phone: '+62 857 222', member_no: 'M00000001', created_at: '2026-01-02' });
  addCustomer(store, 'Ani 2', { merged_into: ani, member_no: 'M00000002' });
  addCustomer(store, 'Pelanggan umum', { id: 'customer-walk-in' });
  addCustomer(store, 'Kasbon Joko', { flags_json: '{"staffKasbon":{"userId":"joko"}}' });
  addCustomer(store, 'Candra', { deleted_at: '2026-01-03' });

  expect(await found('')).toEqual(['ani', 'Budi 2']);
  expect(await found(' an ')).toEqual(['ani']);
  expect(await found('lg-7')).toEqual(['Budi 2']);
  expect(await found('62812')).toEqual(['Budi 2']);
  expect(await found('08123456')).toEqual(['Budi 2']);
  expect(await found('budi 2')).toEqual(['Budi 2']);
  expect(await found('m00000001')).toEqual(['ani']);
  expect(await found('M00000002')).toEqual(['ani']);
  expect(await found('M0000000')).toEqual([]);
});

test('a member of staff without the right to contacts sees them masked', async () => {
  const contacts = { address: 'Jl. Merdeka 1', email: 'ani@mail.id', birth_date: '1990-05-31', notes: 'Suka kopi' };
  const ani = addCustomer(store, 'Ani', { phone: '081234567890', ...contacts });
  const budi = addCustomer(store, 'Budi', { phone: '5551234' });
  workAs(store, addStaff(store, 'Gani', 'GUDANG'));

  expect(await store.call.customers.getCustomer(ani)).toMatchObject({
    contactsMasked: true,
    name: 'Ani',
    phone: '0812•••••890',
    address: '•••',
    email: '•••',
    birthDate: null,
    birthDateHidden: true,
    notes: 'Suka kopi',
  });
  expect(await store.call.customers.getCustomer(budi)).toMatchObject({
    phone: '•••••••',
    address: null,
    email: null,
    birthDateHidden: false,
  });
});

test('customers are for those who may see them, and deleted ones for nobody', async () => {
  const ani = addCustomer(store, 'Ani', { deleted_at: '2026-01-01' });
  await expect(store.call.customers.getCustomer(ani)).rejects.toThrow('Pelanggan tidak ditemukan');
  workAs(store, addStaff(store, 'Wati', 'PELAYAN'));
  await expect(store.call.customers.getCustomer(ani)).rejects.toMatchObject({ code: 'FORBIDDEN' });
  await expect(store.call.customers.searchCustomers('', 30)).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
