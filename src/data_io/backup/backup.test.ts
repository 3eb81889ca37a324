import { beforeEach, expect, test, vi } from 'vitest';
import type { SqlRow } from '../../core/database/statement.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { continueCrc } from '../../core/files/zip.ts';
import { loadUserSession } from '../../core/session.ts';
import { readMeta, writeMeta, writeSetting } from '../../core/settings.ts';
import { loadSyncSettings, readSyncFlag, setSyncFlag, updateSyncSettings } from '../../core/sync-settings.ts';
import { unpack } from '../../platform/browser/packed-file.ts';
import { addStaff } from '../../testing/test-staff.ts';
import { openFreshDevice, openWorkshop, startRestored, type TestStore, testPin } from '../../testing/test-store.ts';
import { backupDatabase } from './backup-database.ts';
import { type BackupKind, backupName } from './backup-names.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-03-07T02:05:03Z');
  store = openWorkshop();
});

const backupNames = async ({ call }: TestStore) => (await call.dataIo.loadBackups()).files.map(({ name }) => name);
const nameOfStore = ({ database }: TestStore) => database.selectOne('SELECT name FROM business_profile')?.name;

async function backupOf({ call, backupFiles }: TestStore): Promise<Blob> {
  return backupFiles.files.get(await call.dataIo.makeBackup()) as Blob;
}

/** The database in a backup, as earlier versions kept it. */
async function unpacked(backup: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const pieces = [];
  for await (const piece of unpack(backup)) pieces.push(piece);
  return new Uint8Array(await new Blob(pieces).arrayBuffer());
}

/** Restores a backup and gives the store with which the app goes on. */
async function restore(on: TestStore, source: string | Blob): Promise<TestStore> {
  await expect(on.call.dataIo.restoreBackup(source, null)).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  return startRestored(on);
}

test('a backup holds the whole store, but nothing that lets others speak for this device', async () => {
  writeMeta(store.database, 'owner_session', 'secret-session');
  writeMeta(store.database, 'push_token_sent', 'secret-subscription');
  writeSetting(store.database, 'server.access', { token: 'secret-token' });
  // What was deleted stands there still, on pages of each kind.
  const { database } = store;
  for (const length of [100, 3000, 20_000]) writeMeta(database, `old-${length}`, 'secret-'.repeat(length / 7));
  for (let row = 0; row < 300; row++) writeMeta(database, `old-row-${row}`, 'secret-'.repeat(20));
  database.execute("DELETE FROM mobile_meta WHERE key LIKE 'old-%' AND key <> 'old-row-7'");
  writeMeta(database, 'old-row-7', 'x'.repeat(9000));
  const file = store.storeFile.sqlite.capi.sqlite3_js_db_export(database.connection);
  expect(Buffer.from(file).includes('secret-'.repeat(15))).toBe(true);
  const backup = await backupOf(store);
  expect(await backupNames(store)).toEqual(['kovani-20260307-090503.sqlite']);
  expect(Buffer.from(await unpacked(backup)).includes('secret-')).toBe(false);
  expect(readMeta(store.database, 'owner_session')).toBe('secret-session');

  const phone = openFreshDevice();
  expect(await phone.call.dataIo.loadRestoreQuestion(backup)).toEqual({
    businessName: 'Bengkel Maju',
    orderCount: 0,
    salesCount: 0,
    needsApproval: false,
    replacesStore: false,
    sharesStore: false,
    leavesSharedStore: false,
    owners: [expect.objectContaining({ name: 'Ani' })],
  });
  const restored = await restore(phone, backup);
  expect(nameOfStore(restored)).toBe('Bengkel Maju');
  expect(await restored.call.staff.listSignInUsers()).toHaveLength(1);
});

test('papers of tenants and guests stay on the device', async () => {
  store.database.execute(
    "CREATE TABLE kos_identity_docs (scan TEXT); INSERT INTO kos_identity_docs VALUES ('secret-scan')",
  );
  expect(Buffer.from(await unpacked(await backupOf(store))).includes('secret-scan')).toBe(false);
  expect(store.database.selectAll('SELECT scan FROM kos_identity_docs')).toHaveLength(1);
});

test('the same device stays itself, and the server sends it everything once more', async () => {
  const sync = { enabled: true, deviceId: 'on-server', deviceCode: 'H2', cursor: 700, ownMark: 650 };
  updateSyncSettings(store.database, { ...sync, cursor: 50 });
  store.database.execute("INSERT INTO counters VALUES ('INV:2026-03-07', 3), ('SFT:2026-03-07', 9)");
  const backup = await backupOf(store);
  updateSyncSettings(store.database, sync);
  setSyncFlag(store.database, 'enabled', '1');
  writeSetting(store.database, 'server.access', { token: 'live' });
  store.database.execute("UPDATE counters SET value = CASE key WHEN 'INV:2026-03-07' THEN 8 ELSE 1 END");

  const restored = await restore(store, backup);
  expect(restored.services.device.id).toBe(store.services.device.id);
  expect(restored.services.serverAccess.apiToken()).toBe('live');
  expect(loadSyncSettings(restored.database)).toMatchObject({ ...sync, deviceId: null, cursor: 0, ownMark: null });
  expect(readSyncFlag(restored.database, 'enabled')).toBe('1');
  expect(restored.database.selectAll('SELECT * FROM counters ORDER BY key')).toEqual([
    { key: 'INV:2026-03-07', value: 8 },
    { key: 'SFT:2026-03-07', value: 9 },
  ]);
});

test('problem reports stay with the phone that has made them, and go along to a new one', async () => {
  writeMeta(store.database, 'support_install_key', 'then');
  writeMeta(store.database, 'support_queue', '[]');
  const backup = await backupOf(store);
  writeMeta(store.database, 'support_install_key', 'now');
  store.database.execute("DELETE FROM mobile_meta WHERE key = 'support_queue'");
  const reportsOf = async (on: TestStore) => {
    const { database } = await restore(on, backup);
    return [readMeta(database, 'support_install_key'), readMeta(database, 'support_queue')];
  };
  expect(await reportsOf(store)).toEqual(['now', null]);
  expect(await reportsOf(openFreshDevice())).toEqual(['then', '[]']);
});

test('another device takes the data over, and not who the first one was', async () => {
  updateSyncSettings(store.database, { enabled: true, deviceId: 'on-server', deviceCode: 'H2', cursor: 700 });
  setSyncFlag(store.database, 'enabled', '1');
  writeMeta(store.database, 'contacts_push', '{}');
  store.database.execute("UPDATE business_profile SET name = 'Bengkel Jaya'");
  const phone = openWorkshop();
  phone.services.device.id = 'ZD-PHONE';
  writeSetting(phone.database, 'device', { id: 'ZD-PHONE' });
  writeSetting(phone.database, 'server.access', { token: 'of another store' });

  const restored = await restore(phone, await backupOf(store));
  expect(nameOfStore(restored)).toBe('Bengkel Jaya');
  expect(restored.services.device.id).toBe('ZD-PHONE');
  expect(restored.services.serverAccess.apiToken()).toBeNull();
  expect(loadSyncSettings(restored.database)).toMatchObject({ enabled: false, deviceId: null, deviceCode: null });
  expect(readSyncFlag(restored.database, 'enabled')).toBe('0');
  expect(restored.database.selectAll('SELECT * FROM sync_outbox')).toEqual([]);
  expect(readMeta(restored.database, 'contacts_push')).toBeNull();
  // What the phone held until then can be had back.
  expect([...phone.backupFiles.files.keys()]).toEqual(['kovani-20260307-090503-sebelum-pulihkan.sqlite']);
});

test('a trigger or a view that somebody put into a backup is gone before it does anything', async () => {
  const triggersOf = ({ database }: TestStore) =>
    database.selectAll("SELECT name FROM sqlite_schema WHERE type = 'trigger' ORDER BY name");
  const own = triggersOf(store);
  store.database.execute(`
    CREATE TRIGGER "a ""free"" drink" AFTER INSERT ON settings BEGIN UPDATE users SET name = 'Mallory'; END;
    DROP TABLE units; CREATE VIEW units AS SELECT 1 AS id;
  `);
  const restored = await restore(openFreshDevice(), await backupOf(store));
  writeSetting(restored.database, 'pos', {});
  expect(restored.database.selectOne('SELECT name FROM users')).toEqual({ name: 'Ani' });
  expect(restored.database.selectAll('SELECT id FROM units')).toEqual([]);
  // The app's own are there again.
  expect(triggersOf(restored)).toEqual(own);
  setSyncFlag(restored.database, 'enabled', '1');
  restored.database.execute("UPDATE users SET name = 'Ana'");
  expect(restored.database.selectOne('SELECT table_name AS changed FROM sync_outbox')).toEqual({ changed: 'users' });
});

test.each([
  ["DELETE FROM mobile_meta WHERE key = 'contract'", 'bukan backup aplikasi Kovani Bengkel'],
  ["DELETE FROM mobile_meta WHERE key = 'app'", 'ini backup aplikasi Kovani Laundry, bukan Kovani Bengkel'],
  ["UPDATE mobile_meta SET value = 'tani' WHERE key = 'app'", 'ini backup aplikasi tani, bukan Kovani Bengkel'],
  [
    "UPDATE mobile_meta SET value = '0097_next' WHERE key = 'contract'",
    'backup dari versi aplikasi yang lebih baru — perbarui aplikasi dulu',
  ],
  ['DROP TABLE sales', 'file ini rusak atau tidak lengkap. Pilih file backup lain'],
  ['DROP TABLE mobile_meta', 'bukan backup aplikasi Kovani Bengkel'],
])('what is no backup of this app is refused: %s', async (change, reason) => {
  const backup = await backupOf(store);
  await store.storeFile.fillCopy(backup);
  const copy = store.storeFile.openCopy();
  copy.exec(`PRAGMA foreign_keys = OFF; ${change}`);
  copy.close();
  const changed = new Blob([store.storeFile.copyBytes()]);
  const refusal = { code: 'RESTORE_INVALID', message: `Backup tidak bisa dipulihkan: ${reason}` };
  await expect(store.call.dataIo.loadRestoreQuestion(changed)).rejects.toMatchObject(refusal);
  await expect(store.call.dataIo.restoreBackup(changed, null)).rejects.toMatchObject(refusal);
  expect(nameOfStore(store)).toBe('Bengkel Maju');
});

/** As backups were for a while before they were packed. */
function withChecksum(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  new DataView(bytes.buffer).setUint32(72, ~continueCrc(-1, bytes));
  return bytes;
}

test('backups of earlier versions are restored, packed or not', async () => {
  const plain = await unpacked(await backupOf(store));
  for (const file of [plain, withChecksum(plain.slice())]) {
    expect(nameOfStore(await restore(openFreshDevice(), new Blob([file])))).toBe('Bengkel Maju');
  }
});

test('a file in which a single letter has changed is refused, and so is one that is no backup', async () => {
  const refusalOf = (...pieces: BlobPart[]) => expect(store.call.dataIo.loadRestoreQuestion(new Blob(pieces))).rejects;
  const packed = new Uint8Array(await (await backupOf(store)).arrayBuffer());
  const plain = withChecksum(await unpacked(new Blob([packed])));
  plain[Buffer.from(plain.buffer).indexOf('Bengkel Maju')] = 'T'.charCodeAt(0);
  await refusalOf(plain).toThrow('file ini rusak');
  await refusalOf(packed.subarray(0, packed.length - 9)).toThrow('file ini rusak');
  packed[packed.length >> 1] = (packed[packed.length >> 1] as number) ^ 1;
  await refusalOf(packed).toThrow('file ini rusak');
  for (const text of ['Daftar belanja'.padEnd(512), '']) await refusalOf(text).toThrow('ini bukan file backup');
});

test('a backup that is made while sales go on holds one moment of the store', async () => {
  const { database, services } = store;
  const countOfBoth = (on: TestStore) =>
    ['first', 'second'].map((key) => on.database.selectOne('SELECT value FROM counters WHERE key = ?', [key])?.value);
  database.execute("INSERT INTO counters VALUES ('first', 0), ('second', 0)");
  for (let row = 0; row < 300; row++) writeMeta(database, `long-${row}`, 'x'.repeat(5000));
  let sales = 0;
  for await (const _ of backupDatabase(services)) {
    sales++;
    runInTransaction(database, () => {
      database.execute("UPDATE counters SET value = value + 1 WHERE key = 'first'");
      writeMeta(database, `sale-${sales}`, 'x'.repeat(sales * 100));
      if (sales % 2) database.execute('DELETE FROM mobile_meta WHERE key = ?', [`long-${sales}`]);
      database.execute("UPDATE counters SET value = value + 1 WHERE key = 'second'");
    });
  }
  const [name] = await backupNames(store);
  const [first, second] = countOfBoth(
    await restore(openFreshDevice(), store.backupFiles.files.get(name ?? '') as Blob),
  );
  expect(first).toBe(second);
  expect(first).toBeGreaterThan(5);
  expect(first).toBeLessThan(sales);
});

test('an index that has lost rows is made anew by a restore', async () => {
  const { database } = store;
  const change = (sql: string) =>
    database.execute(`PRAGMA writable_schema = ON; ${sql}; PRAGMA writable_schema = RESET`);
  database.execute('CREATE INDEX lossy ON counters(value)');
  const entry = database.selectOne("SELECT * FROM sqlite_schema WHERE name = 'lossy'") as SqlRow;
  change("DELETE FROM sqlite_schema WHERE name = 'lossy'");
  database.execute("INSERT INTO counters VALUES ('unseen', 7)");
  change(
    `INSERT INTO sqlite_schema VALUES ('index', 'lossy', 'counters', ${entry.rootpage}, 'CREATE INDEX lossy ON counters(value)')`,
  );
  expect(database.selectOne('SELECT key FROM counters WHERE value = 7')).toBeNull();
  const restored = await restore(openFreshDevice(), await backupOf(store));
  expect(restored.database.selectOne('SELECT key FROM counters WHERE value = 7')).toEqual({ key: 'unseen' });
});

test('without the right for it, somebody who has it must allow that a store is replaced or given away', async () => {
  const admin = loadUserSession(store.database, addStaff(store, 'Budi', 'ADMIN'));
  const name = await store.call.dataIo.makeBackup();
  const { dataIo } = store.call;
  const attempts = [dataIo.restoreBackup, dataIo.shareBackup];
  for (const session of [admin, null]) {
    store.services.session = session;
    expect(await dataIo.loadRestoreQuestion(name)).toMatchObject({ needsApproval: true });
    for (const attempt of attempts) {
      await expect(attempt(name, null)).rejects.toMatchObject({ code: 'APPROVAL_REQUIRED' });
      await expect(attempt(name, { username: 'budi', pin: testPin })).rejects.toMatchObject({ code: 'FORBIDDEN' });
    }
    const shared = await dataIo.shareBackup(name, { username: 'ani', pin: testPin });
    expect(shared).toMatchObject({ name, subject: 'Backup Kovani Bengkel' });
  }
  const approved = dataIo.restoreBackup(name, { username: 'ani', pin: testPin });
  await expect(approved).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
});

test('an owner who has forgotten the PIN gets a new one with a backup file on an empty phone, and nowhere else', async () => {
  const second = addStaff(store, 'Budi', 'OWNER');
  addStaff(store, 'Joko', 'ADMIN');
  addStaff(store, 'Tono', 'OWNER', { active: false });
  const name = await store.call.dataIo.makeBackup();
  const file = store.backupFiles.files.get(name) as Blob;
  const newPin = { ownerId: second, pin: '8642' };
  const phone = openFreshDevice();
  const { owners } = await phone.call.dataIo.loadRestoreQuestion(file);
  expect(owners.map((owner) => owner.name)).toEqual(['Ani', 'Budi']);
  const badPin = phone.call.dataIo.restoreBackup(file, null, { ...newPin, pin: '12' });
  await expect(badPin).rejects.toMatchObject({ field: 'pin' });
  await expect(phone.call.dataIo.restoreBackup(file, null, newPin)).rejects.toMatchObject({ code: 'STARTED_AGAIN' });
  const { staff } = startRestored(phone).call;
  await expect(staff.signIn('budi', testPin)).rejects.toMatchObject({ code: 'LOGIN_FAILED' });
  await staff.signIn('budi', newPin.pin);
  await staff.signIn('ani', testPin);

  // Backups that lie on a phone made themselves: nobody had to allow them.
  phone.backupFiles.files.set(name, file);
  for (const [on, source] of [
    [store, file],
    [phone, name],
  ] as const) {
    expect(await on.call.dataIo.loadRestoreQuestion(source)).toMatchObject({ owners: [] });
    await expect(on.call.dataIo.restoreBackup(source, null, newPin)).rejects.toMatchObject({ code: 'FORBIDDEN' });
  }
});

test('the newest backups stay, also when the clock once stood ahead', async () => {
  const names = Array.from({ length: 15 }, (_, day) => backupName(new Date(2027, 0, day + 1), 'auto'));
  for (const name of [...names, 'notes.txt']) store.backupFiles.files.set(name, new Blob(['x']));
  await store.call.dataIo.makeBackup();
  vi.setSystemTime('2026-03-08T02:05:03Z');
  await store.call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual([
    'kovani-20260308-090503.sqlite',
    'kovani-20260307-090503.sqlite',
    ...names.slice(3).reverse(),
  ]);
  expect(store.backupFiles.files.has('notes.txt')).toBe(true);
});

test('the oldest backups go early only where that makes room, and the last good one never', async () => {
  const { backupFiles, call } = store;
  const names = Array.from({ length: 5 }, (_, day) => backupName(new Date(2026, 1, day + 1), 'auto'));
  for (const name of names) backupFiles.files.set(name, new Blob([new Uint8Array(1000)]));
  const damaged = backupName(new Date(2026, 1, 6), 'rusak');
  backupFiles.files.set(damaged, new Blob([new Uint8Array(1000)]));
  const size = (store.database.selectOne(
    'SELECT page_count * page_size AS size FROM pragma_page_count, pragma_page_size',
  )?.size ?? 0) as number;
  let missing = 5500;
  backupFiles.hasRoom = (bytes) => {
    const freed = 1000 * [...names, damaged].filter((name) => !backupFiles.files.has(name)).length;
    return bytes <= 1.25 * size + freed - missing;
  };
  await expect(call.dataIo.makeBackup()).rejects.toThrow('No space');
  expect(backupFiles.files.size).toBe(6);
  missing = 1500;
  await call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual(['kovani-20260307-090503.sqlite', damaged, ...names.slice(2).reverse()]);
});

test('the backup of a store that was left stays besides the others, and is the last to make room for one', async () => {
  const { backupFiles, call } = store;
  const left = backupName(new Date(2026, 0, 1), 'sebelum-gabung');
  const large = new Blob([new Uint8Array(5_000_000)]);
  let most = 1;
  backupFiles.hasRoom = (bytes) => bytes === 0 || backupFiles.files.size < most;
  backupFiles.files.set(left, large);
  const first = await call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual([first]);

  most = 99;
  const names = Array.from({ length: 14 }, (_, day) => backupName(new Date(2026, 1, day + 1), 'auto'));
  for (const name of [left, ...names]) backupFiles.files.set(name, large);
  vi.setSystemTime('2026-03-08T02:05:03Z');
  const second = await call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual([second, first, ...names.slice(2).reverse(), left]);

  most = 3;
  vi.setSystemTime('2026-03-09T02:05:03Z');
  const third = await call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual([third, second, left]);
});

test('the last three copies of what a restore has replaced stay besides the others, and go after them to make room', async () => {
  const { backupFiles, call } = store;
  const namesOf = (month: number, count: number, kind: BackupKind) =>
    Array.from({ length: count }, (_, day) => backupName(new Date(2026, month, day + 1), kind)).reverse();
  const replaced = namesOf(0, 4, 'sebelum-pulihkan');
  const daily = namesOf(1, 14, 'auto');
  const large = new Blob([new Uint8Array(5_000_000)]);
  for (const name of [...replaced, ...daily]) backupFiles.files.set(name, large);
  const first = await call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual([first, ...daily.slice(0, 13), ...replaced.slice(0, 3)]);

  backupFiles.hasRoom = (bytes) => bytes === 0 || backupFiles.files.size < 4;
  vi.setSystemTime('2026-03-08T02:05:03Z');
  const second = await call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual([second, first, ...replaced.slice(0, 2)]);
});

test('older backups of a store that was left go before the one with all that was sold there', async () => {
  const { backupFiles, call } = store;
  const left = backupName(new Date(2026, 1, 4), 'sebelum-gabung');
  const large = new Blob([new Uint8Array(5_000_000)]);
  for (const name of [backupName(new Date(2026, 1, 3), 'auto'), left]) backupFiles.files.set(name, large);
  backupFiles.hasRoom = (bytes) => bytes === 0 || backupFiles.files.size < 2;
  const first = await call.dataIo.makeBackup();
  expect(await backupNames(store)).toEqual([first, left]);
});

test('a backup that fails leaves nothing behind, and is tried again', async () => {
  vi.spyOn(store.backupFiles, 'create').mockRejectedValueOnce(new Error('no room'));
  await expect(store.call.dataIo.makeBackup()).rejects.toThrow('no room');
  expect(await store.call.dataIo.loadBackups()).toMatchObject({ files: [], lastBackupAt: null });
  await store.call.dataIo.makeBackup();
  expect(await backupNames(store)).toHaveLength(1);
});

test('a store that is damaged can be replaced, and what is left of it is kept', async () => {
  const backup = await store.call.dataIo.makeBackup();
  store.database.execute(
    "UPDATE sqlite_dbpage SET data = zeroblob((SELECT page_size FROM pragma_page_size)) WHERE pgno = (SELECT rootpage FROM sqlite_schema WHERE name = 'sales')",
  );
  expect(nameOfStore(await restore(store, backup))).toBe('Bengkel Maju');
  expect([...store.backupFiles.files.keys()]).toEqual([backup, 'kovani-20260307-090503-rusak.sqlite']);
});
