/*
 * Checks what createStore writes on a device that has no store yet, and what it refuses. Each test
 * opens a fresh device, and create() fills in a valid store and owner so that a test names only
 * what it changes. Results are mostly read back by SQL through column(). Two tests reach further:
 * one calls planPreset directly, the other runs the role upgrades on a finished store.
 */
import * as v from 'valibot';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { allPermissions } from '../core/config/roles.ts';
import { roleUpgrades } from '../core/role-upgrades.ts';
import { readSetting } from '../core/settings.ts';
import { runUpgrades } from '../core/upgrades.ts';
import { openFreshDevice, type TestStore, testPin, testPinHash } from '../testing/test-store.ts';
import { createStore, type NewOwner, type NewStore } from './create-store.ts';
import { planPreset } from './preset-plan.ts';

let store: TestStore;
beforeEach(() => {
  store = openFreshDevice();
});

// Without this, a time zone stubbed in one test would still hold in the next.
afterEach(() => {
  vi.unstubAllEnvs();
});

/**
 * The defaults are valid but untidy: padded names and phone, and a username in capitals, so the
 * tests can see them cleaned up. Returns the id of the new owner.
 */
const create = (change: Partial<NewOwner> = {}, profile: Partial<NewStore> = {}) =>
  createStore(
    store.database,
    { name: ' Bengkel Maju ', address: null, phone: 'telepon toko', ...profile },
    { name: ' Ani ', phone: ' 0812-3456-7890 ', username: ' ANI.1 ', pin: testPin, ...change },
    testPinHash,
  );

/**
 * Makes one string of each row, its values joined by spaces in the order of the SELECT, such as
 * "Toko Utama STORE 1".
 */
const column = (sql: string) => store.database.selectAll(sql).map((row) => Object.values(row).join(' '));

test.each([
  ['Asia/Jayapura', 'Asia/Jayapura'],
  ['Asia/Singapore', 'Asia/Jakarta'],
])('a store that is set up on a phone in %s goes by the clock of %s', (phone, shop) => {
  // Must come before create(), which picks the zone. Jayapura is kept, while Singapore gives way
  // to Jakarta.
  vi.stubEnv('TZ', phone);
  create();
  expect(column('SELECT timezone FROM business_profile')).toEqual([shop]);
});

test('a new store has all that a workshop starts with', () => {
  const ownerId = create();
  const { database } = store;
  expect(database.selectOne('SELECT * FROM business_profile')).toMatchObject({
    name: 'Bengkel Maju',
    phone: 'telepon toko',
    business_type: 'WORKSHOP',
    tax_rate_bps: 0,
    tax_inclusive: 1,
    allow_negative_stock: 1,
    receipt_footer: 'Garansi servis 7 hari untuk keluhan yang sama. Simpan struk ini.',
  });
  expect(column('SELECT name, type, is_default FROM locations')).toEqual(['Toko Utama STORE 1']);
  expect(database.selectOne('SELECT u.*, r.system_role FROM users u JOIN roles r ON r.id = u.role_id')).toMatchObject({
    id: ownerId,
    name: 'Ani',
    username: 'ani.1',
    phone: '0812-3456-7890',
    system_role: 'OWNER',
  });
  // All eight roles are stored, also PELAYAN, which the staff form doesn't offer for new people.
  expect(column('SELECT system_role FROM roles ORDER BY rowid')).toEqual([
    'OWNER',
    'ADMIN',
    'SUPERVISOR',
    'MANAGER',
    'CASHIER',
    'GUDANG',
    'PELAYAN',
    'PETUGAS',
  ]);
  // Only these two roles have ids that begin with "role-", so a change to them would show here.
  expect(column("SELECT id FROM roles WHERE id LIKE 'role-%' ORDER BY id")).toEqual(['role-manager', 'role-petugas']);
  // The second value says whether the unit may be split: kg and l may, g and pieces may not.
  expect(column('SELECT code, fractional FROM units ORDER BY rowid')).toEqual([
    'pcs 0',
    'kg 1',
    'g 0',
    'l 1',
    'lsn 0',
    'box 0',
    'pak 0',
    'set 0',
    'btl 0',
  ]);
  expect(column('SELECT name FROM categories ORDER BY rowid')).toEqual([
    'Umum',
    'Oli & pelumas',
    'Sparepart motor',
    'Sparepart mobil',
    'Ban & aki',
    'Jasa servis',
  ]);
  expect(column('SELECT name, type, is_default FROM cash_accounts ORDER BY rowid')).toEqual([
    'Laci Kasir CASH_DRAWER 1',
    'Rekening Bank BANK 1',
  ]);
  expect(column('SELECT key, enabled FROM module_flags ORDER BY rowid')).toEqual([
    'inventory 1',
    'customers 1',
    'purchasing 1',
    'finance 1',
    'promotions 1',
  ]);
  expect(readSetting(database, 'permissions.known', v.unknown())).toEqual(allPermissions);
  // The whole setup leaves a single log entry, under the owner whom it has just created.
  expect(column('SELECT user_id, action, entity FROM audit_logs')).toEqual([
    `${ownerId} SETUP_INITIALIZE business_profile`,
  ]);
});

// Each row gives the kind, the units beyond the common seven, the modules that are off, the
// laundry settings and how the footer begins. BAKERY has no preset, yet its store is still
// created, with the common units, no module off and a general footer.
test.each([
  [
    'LAUNDRY',
    'ptg psg m2',
    'purchasing',
    'laundry.payment laundry.trips',
    'Bawa struk ini saat mengambil cucian. Periksa',
  ],
  ['KOS', 'bln kwh m3', 'inventory purchasing promotions', '', 'Simpan struk ini sebagai bukti pembayaran sewa.'],
  ['BAKERY', '', '', '', 'Terima kasih atas kunjungan Anda'],
])('a store of the kind "%s" begins with what it needs', (businessType, units, modulesOff, settings, footer) => {
  create({}, { businessType });
  const texts = (sql: string) => column(sql).join(' ');
  // The trim is for BAKERY, whose empty list of units would leave a space at the end.
  expect(texts('SELECT code FROM units ORDER BY rowid')).toBe(`pcs kg g l lsn box pak ${units}`.trim());
  expect(texts('SELECT key FROM module_flags WHERE enabled = 0 ORDER BY rowid')).toBe(modulesOff);
  expect(texts("SELECT key FROM settings WHERE key LIKE 'laundry.%' ORDER BY key")).toBe(settings);
  expect(texts('SELECT business_type, receipt_footer FROM business_profile')).toContain(`${businessType} ${footer}`);
});

test('a preset adds no unit or category that the store has, and there is none for a business that nobody knows', () => {
  // Both differ from the preset in case and outer spaces, yet must count as present: " SET "
  // leaves only btl to add, and "ban & AKI " drops out of the categories.
  const present = { units: [{ code: ' SET ' }], categories: ['ban & AKI '] };
  const { addUnits, addCategories } = planPreset('WORKSHOP', present);
  expect(addUnits.map(({ code }) => code)).toEqual(['btl']);
  expect(addCategories).toEqual(['Oli & pelumas', 'Sparepart motor', 'Sparepart mobil', 'Jasa servis']);
  // Asking for the preset of an unknown kind throws, although create() accepts the same kind.
  expect(() => planPreset('BAKERY', present)).toThrow('Jenis usaha tidak dikenal');
});

// Two rows show finer points. A PIN with a space in front is refused, not trimmed as the phone and
// username are. The phone of 4 + 26 + 1 = 31 characters is refused for its length, although it
// holds only five digits.
test.each<[Partial<NewOwner>, Partial<NewStore>, string]>([
  [{}, { name: ' ' }, 'Nama usaha wajib diisi'],
  [{ name: ' ' }, {}, 'Nama pemilik wajib diisi'],
  [{ username: 'an' }, {}, 'Username 3–32 karakter (huruf kecil, angka, . _ -)'],
  [{ username: 'a ni' }, {}, 'Username 3–32 karakter (huruf kecil, angka, . _ -)'],
  [{ pin: '123' }, {}, 'PIN harus 4–8 digit angka'],
  [{ pin: ' 1234' }, {}, 'PIN harus 4–8 digit angka'],
  [{ phone: `0812${' '.repeat(26)}1` }, {}, 'No. HP terlalu panjang'],
  [{ phone: '12345' }, {}, 'No. HP tidak valid (contoh: 0812-3456-7890)'],
])('%j %j is refused with "%s"', (owner, profile, message) => {
  expect(() => create(owner, profile)).toThrow(expect.objectContaining({ code: 'VALIDATION', message }));
  // A refused setup must leave no owner behind.
  expect(column('SELECT id FROM users')).toEqual([]);
});

test('a device holds one store', () => {
  create();
  // Taken after the first setup, so an equal count afterwards shows that the second attempt wrote
  // nothing.
  const before = store.database.totalChangeCount();
  // The other username makes sure that the refusal is about the store, not about a name already
  // taken.
  expect(() => create({ username: 'budi' })).toThrow(
    expect.objectContaining({ code: 'ALREADY_SETUP', message: 'Aplikasi sudah dikonfigurasi' }),
  );
  expect(store.database.totalChangeCount()).toBe(before);
});

test('a right that the owner takes away does not come back when the app starts again', () => {
  create();
  const { database } = store;
  // Stands in for the owner emptying the role; the upgrades that run next must leave it empty.
  database.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'SUPERVISOR'");
  runUpgrades(database, roleUpgrades);
  expect(column("SELECT permissions_json FROM roles WHERE system_role = 'SUPERVISOR'")).toEqual(['[]']);
});
