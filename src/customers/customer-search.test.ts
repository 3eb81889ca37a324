import { beforeEach, expect, test } from 'vitest';
import { pullRow, randomText } from '../testing/pulled-rows.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { withoutTextIndex } from '../testing/without-text-index.ts';
import { customerTexts } from './customer-indexes.ts';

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

test.each([
  '+6281234567890',
  '0812-3456-7890',
  '6281234567890',
  '81234567890',
  '(0812) 3456.7890',
  '\u202a+62 812\u20113456\u20117890\u202c',
  '0812\u00a03456 7890 (istri)',
])('the number "%s" is found however it is typed', async (phone) => {
  addCustomer(store, 'Budi', { phone });
  addCustomer(store, 'Ani 2', { phone: '021-555 8128' });
  for (const typed of ['081234567890', '+62 812-3456', '62812', '81234567890', '08', '567890']) {
    expect(await found(typed), typed).toEqual(['Budi']);
  }
  expect(await found('8')).toEqual(['Ani 2', 'Budi']);
});

test('a name is found as screens show it, however many blanks it was saved with', async () => {
  await store.call.customers.quickCreateCustomer({ name: 'Toko  Motor', phone: null });
  addCustomer(store, 'Toko   Motor  Jaya');
  expect(await found('toko  motor')).toEqual(['Toko   Motor  Jaya', 'Toko Motor']);
});

test('a name alone may mean whoever has it, also with a number or a namesake', async () => {
  const sinar = addCustomer(store, 'PT  Sinar', { phone: '021-555' });
  addCustomer(store, 'Budi', { merged_into: sinar });
  const find = store.call.customers.findCustomerByNameAlone;
  expect(await find(' pt sinar ')).toMatchObject({ id: sinar });
  expect(await find('PT. Sinar')).toMatchObject({ id: sinar });
  expect([await find('Budi'), await find('Sinar'), await find('')]).toEqual([null, null, null]);
  addCustomer(store, 'PT SINAR');
  expect(await find('PT Sinar')).not.toBeNull();
});

test('the end of a number is found where it might as well begin with the code of the country', async () => {
  addCustomer(store, 'Ani', { phone: '(021) 628-1234' });
  expect(await found('6281234')).toEqual(['Ani']);
});

test.each([1, 2, 3])('the text index leads to the same customers as a look through all of them (%i)', async (seed) => {
  const { database, call } = store;
  const random = seededRandom(seed);
  const perhaps = (text: string) => oneOf(random, [null, text]);
  let count = 0;
  for (let round = 0; round < 200; round++) {
    pullRow(database, random, 'customers', {
      id: `c${random(12)}`,
      name: randomText(random),
      phone: perhaps(randomText(random)),
      code: perhaps(randomText(random)),
      member_no: perhaps(oneOf(random, ['M1', 'm2'])),
      merged_into: random(9) === 0 ? `c${random(12)}` : null,
      created_at: '',
      updated_at: '',
    });
    if (round === 100) database.execute('VACUUM');
    const text = oneOf(random, [randomText(random), 'M1', 'M2']);
    const search = () => call.customers.searchCustomers(text, 4);
    const customers = await search();
    expect(customers, text).toEqual(await withoutTextIndex(database, customerTexts, search));
    count += customers.length;
  }
  expect(count).toBeGreaterThan(50);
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
