import { beforeEach, expect, test } from 'vitest';
import { findRow } from '../../core/database/rows.ts';
import { writeSetting } from '../../core/settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { storedData } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { memberSettings } from './membership.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const customer = (id: string) => findRow(store.database, 'customers', id);

test.each([
  [undefined, /^M\d{8}$/],
  [' vip ', /^VIP\d{8}$/],
  ['', /^\d{8}$/],
  ['A-1', /^M\d{8}$/],
  ['TOOLONG', /^M\d{8}$/],
])('with the prefix %j a member gets a number like %s', async (prefix, pattern) => {
  writeSetting(store.database, 'crm.member', { prefix });
  const ani = addCustomer(store, 'Ani');
  const memberNo = await store.call.customers.registerMember(ani, null);
  expect(memberNo).toMatch(pattern);
  expect(customer(ani)).toMatchObject({ member_no: memberNo, member_since: expect.any(String) });
});

test.each([
  [
    { cardColor: '#AB12ef', programName: ' Sahabat Jaya ' },
    { cardColor: '#AB12ef', programName: 'Sahabat Jaya' },
  ],
  [
    { cardColor: 'red', programName: ' ' },
    { cardColor: '#1e3a8a', programName: null },
  ],
])('the programme of %j', (stored, read) => {
  writeSetting(store.database, 'crm.member', stored);
  expect(memberSettings(store.database)).toEqual({ prefix: 'M', ...read });
});

test('an address is kept where there was none, and a number for ever', async () => {
  const ani = addCustomer(store, 'Ani', { member_since: '2020-01-05' });
  const memberNo = await store.call.customers.registerMember(ani, ' ani@mail.id ');
  expect(customer(ani)).toMatchObject({ email: 'ani@mail.id', member_since: '2020-01-05' });
  const before = storedData(store);
  expect(await store.call.customers.registerMember(ani, 'other@mail.id')).toBe(memberNo);
  expect(storedData(store)).toEqual(before);
});

test('nobody becomes a member with a wrong address, or under a merged name', async () => {
  const ani = addCustomer(store, 'Ani');
  const merged = addCustomer(store, 'Ani 2', { merged_into: ani });
  const before = storedData(store);
  await expect(store.call.customers.registerMember(ani, 'ani@mail')).rejects.toThrow('Format email tidak valid');
  await expect(store.call.customers.registerMember(merged, null)).rejects.toThrow('ubah data pelanggan utamanya');
  expect(storedData(store)).toEqual(before);
});
