import { beforeEach, expect, test, vi } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { CustomerInput } from './customer-save.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
});

const customerRows = () => store.database.selectAll('SELECT * FROM customers');

test('a new customer is stored trimmed and given back to the counter', async () => {
  const ani = await store.call.customers.quickCreateCustomer({
    name: ' Ani ',
    phone: ' 0812-345-678 ',
    email: ' ani@mail.id ',
  });
  expect(ani).toMatchObject({ name: 'Ani', phone: '0812-345-678', email: 'ani@mail.id', address: null, credit: 0 });
  expect(
    store.database.selectOne('SELECT action, after_json FROM audit_logs WHERE entity_id = ?', [ani.id]),
  ).toMatchObject({ action: 'CREATE', after_json: expect.stringContaining('"phone":"0812•••••678"') });
});

test.each<[string, Partial<CustomerInput>, string]>([
  ['no name', { name: '  ' }, 'Nama pelanggan wajib diisi'],
  ['a long name', { name: 'a'.repeat(121) }, 'Nama pelanggan maksimal 120 karakter'],
  ['a number in use', { phone: '+62 857 222 333' }, 'Nomor telepon sudah dipakai pelanggan "Budi"'],
  ['an address without a dot', { email: 'ani@mail' }, 'Format email tidak valid'],
  ['a long address', { email: `${'a'.repeat(120)}@mail.id` }, 'Email maksimal 120 karakter'],
  ['a short year', { birthDate: '90-05-31' }, 'Format tanggal lahir YYYY-MM-DD'],
  ['29 February of a common year', { birthDate: '1990-02-29' }, 'Tanggal lahir tidak ada di kalender: 1990-02-29'],
  ['a birth long ago', { birthDate: '1899-12-31' }, 'Tahun lahir paling awal 1900'],
  ['a birth tomorrow', { birthDate: '2026-03-03' }, 'Tanggal lahir tidak boleh di masa depan'],
  ['a long group', { customerGroup: 'G'.repeat(41) }, 'Grup pelanggan maksimal 40 karakter'],
  ['a negative limit', { creditLimit: -1 }, 'Limit piutang tidak boleh minus'],
])('%s is refused, and nothing is stored', async (_, input, message) => {
  addCustomer(store, 'Budi', { phone: '0857222333' });
  const before = customerRows();
  await expect(store.call.customers.createCustomer({ name: 'Ani', phone: null, ...input })).rejects.toThrow(message);
  expect(customerRows()).toEqual(before);
});

test('the limits themselves are allowed', async () => {
  const input = { name: 'a'.repeat(120), phone: null, customerGroup: 'G'.repeat(40), creditLimit: 0 };
  await store.call.customers.createCustomer({ ...input, birthDate: '2026-03-02' });
  await store.call.customers.createCustomer({ ...input, birthDate: '1988-02-29' });
  expect(customerRows()).toMatchObject([{ birth_date: '2026-03-02' }, { birth_date: '1988-02-29' }]);
});

test('what a form leaves out stays, and what it empties goes', async () => {
  const stored = { email: 'ani@mail.id', birth_date: '1990-05-31', customer_group: 'GROSIR', credit_limit: 500 };
  const ani = addCustomer(store, 'Ani', { phone: '0812345678', address: 'Jl. Merdeka 1', ...stored });
  await store.call.customers.updateCustomer(ani, { name: 'Ani S', phone: '0812345678' });
  expect(customerRows()).toMatchObject([{ name: 'Ani S', address: null, version: 2, ...stored }]);
  await store.call.customers.updateCustomer(ani, { name: 'Ani S', phone: '', email: '', birthDate: '' });
  expect(customerRows()).toMatchObject([{ phone: null, email: null, birth_date: null, customer_group: 'GROSIR' }]);
});

test('who sees masked contacts can change the name but not the contacts', async () => {
  const contacts = { phone: '0812345678', address: 'Jl. Merdeka 1', email: 'ani@mail.id', birth_date: '1990-05-31' };
  const ani = addCustomer(store, 'Ani', contacts);
  const { session } = store.context;
  store.services.session = { ...session, permissions: ['customers.view', 'customers.manage'] };
  const masked = { phone: '0812•••678', address: '•••', email: '•••', birthDate: '' };
  await store.call.customers.updateCustomer(ani, { name: 'Ani S', ...masked });
  expect(customerRows()).toMatchObject([{ name: 'Ani S', ...contacts }]);
});

test.each([
  [{ deleted_at: '2026-01-01' }, 'Pelanggan tidak ditemukan'],
  [{ merged_into: 'budi' }, 'Pelanggan ini sudah digabung ke pelanggan lain — ubah data pelanggan utamanya'],
  [
    { id: 'customer-walk-in' },
    'Pelanggan umum dipakai bersama untuk order tanpa nama dan tidak dapat diubah, dihapus, atau digabung',
  ],
])('a customer with %j can not be changed', async (change, message) => {
  const id = addCustomer(store, 'Ani', change);
  await expect(store.call.customers.updateCustomer(id, { name: 'Budi', phone: null })).rejects.toThrow(message);
});

test('price groups come from customers and from prices, and are offered where there are such prices', async () => {
  expect(await store.call.customers.loadCustomerForm(null)).toMatchObject({ offersPriceGroup: false });
  const { id: unitId } = store.database.selectOne('SELECT id FROM units') as { id: string };
  const stamps = { created_at: '', updated_at: '' };
  insertRow(store.database, 'items', { id: 'oli', name: 'Oli', unit_id: unitId, ...stamps });
  insertRow(store.database, 'item_variants', { id: 'oli', item_id: 'oli', name: '', sku: 'OLI', ...stamps });
  const tier = { variant_id: 'oli', ...stamps };
  insertRow(store.database, 'price_tiers', { id: 'a', customer_group: 'Bengkel', ...tier });
  insertRow(store.database, 'price_tiers', { id: 'b', customer_group: 'LAMA', deleted_at: '2026-01-01', ...tier });
  addCustomer(store, 'Ani', { customer_group: 'grosir' });
  addCustomer(store, 'Budi', { customer_group: 'GROSIR' });
  addCustomer(store, 'Kasbon', { customer_group: 'STAF', flags_json: '{"staffKasbon":{}}' });
  expect(await store.call.customers.loadCustomerForm(null)).toMatchObject({
    priceGroups: ['BENGKEL', 'GROSIR'],
    offersPriceGroup: true,
  });
});
