/*
 * Checks the rows that writeAuditLog leaves in audit_logs: their place and device, the extra entry
 * for a clock that went back, masked contacts and ids given by the caller. The log is emptied
 * before each test, so entries() returns just what that test wrote.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openFreshDevice, openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { ActivityAction } from './activity-labels.ts';
import { maskMiddle, writeAuditLog } from './audit.ts';
import { currentLocationId } from './location.ts';
import type { Row } from './schema/contract.ts';
import { updateSyncSettings } from './sync-settings.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  store.database.execute('DELETE FROM audit_logs');
});

/**
 * Sorted by rowid, the order of writing, because the times themselves run backwards in the clock
 * test.
 */
const entries = () => store.database.selectAll<Row<'audit_logs'>>('SELECT * FROM audit_logs ORDER BY rowid');

test('an entry says where it was made', () => {
  const { database } = store;
  writeAuditLog(database, null, 'UPDATE', 'settings');
  updateSyncSettings(database, { enabled: true, deviceCode: 'H2' });
  writeAuditLog(database, null, 'UPDATE', 'settings');
  const location_id = currentLocationId(database);
  expect(entries()).toMatchObject([
    { location_id, device_code: null, before_json: null, after_json: null },
    { location_id, device_code: 'H2' },
  ]);

  store = openFreshDevice();
  writeAuditLog(store.database, null, 'UPDATE', 'settings');
  expect(entries()).toMatchObject([{ location_id: null }]);
});

test('a clock that goes back is noted once, where the owner still looks', () => {
  const { database } = store;
  const writeAt = (time: string) => {
    vi.setSystemTime(time);
    writeAuditLog(database, null, 'UPDATE', 'settings');
  };
  updateSyncSettings(database, { enabled: true, deviceCode: 'H1' });
  writeAt('2026-05-01T03:00:00Z');
  updateSyncSettings(database, { deviceCode: 'H2' });
  // Two months back, but not noted: the device code is H2 by now, and only earlier entries under
  // the same code are compared.
  writeAt('2026-03-02T03:00:00Z');
  // Exactly one hour back is still tolerated; the last entry has to be more than 60 minutes ahead
  // of the clock.
  writeAt('2026-03-02T02:00:00Z');
  expect(entries().map(({ note }) => note)).toEqual([null, null, null]);
  // This call writes two rows: first the note, dated like the last entry before the jump, then the
  // entry itself with the new time. That one is then the latest for H2, so the next call finds
  // nothing to note.
  writeAt('2026-01-10T03:00:00Z');
  writeAt('2026-01-10T03:05:00Z');
  const noted = { at: '2026-03-02T02:00:00.000Z', note: 'Jam HP mundur ke 10 Jan 2026 10:00', device_code: 'H2' };
  expect(entries().slice(3)).toMatchObject([noted, { note: null }, { note: null }]);
});

test('contacts of people are masked, everything else is kept', () => {
  const person = { name: 'Budi', phone: '081234567890', email: 'budi@contoh.id', address: null };
  const masked = { name: 'Budi', phone: '0812•••••890', email: '•••', address: null };
  // A missing phone and an empty email stay as they are, so the log still shows that there was
  // nothing to hide.
  const unknown = { phone: null, email: '' };
  for (const entity of ['customers', 'users', 'sales'] as const) {
    writeAuditLog(store.database, null, 'UPDATE', entity, { before: unknown, after: person });
  }
  expect(entries().map(({ after_json }) => JSON.parse(after_json as string))).toEqual([masked, masked, person]);
  expect(entries().map(({ before_json }) => JSON.parse(before_json as string))).toEqual([unknown, unknown, unknown]);
});

// Spaces around the number don't count. From 8 characters on, the first 4 and last 3 stay: 12
// leave 5 dots, 8 leave one. With 7 nothing would be hidden, so all become dots.
test.each([
  [' 081234567890 ', '0812•••••890'],
  ['08123456', '0812•456'],
  ['0812345', '•••••••'],
  ['   ', ''],
])('"%s" is masked as "%s"', (text, masked) => {
  expect(maskMiddle(text)).toBe(masked);
});

test('an id makes a repeated entry harmless, while a broken one still fails', () => {
  const write = (action: ActivityAction) => writeAuditLog(store.database, null, action, 'sales', { id: 'sale-1-paid' });
  write('PAY');
  write('VOID');
  expect(entries().map(({ action }) => action)).toEqual(['PAY']);
  // The id is already taken here, yet the call fails: ON CONFLICT(id) forgives a repeated id only,
  // whereas INSERT OR IGNORE would swallow the missing action too.
  expect(() => write(null as never)).toThrow('NOT NULL constraint failed: audit_logs.action');
});
