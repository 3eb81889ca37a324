/*
 * Follows errors from being noted, through the pending list, into a report and out again by
 * delivery or by failure. A second log on the same database stands for a restart of the app: it
 * knows only what was stored.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import type { AppDatabase } from '../database/database.ts';
import { runInTransaction } from '../database/transaction.ts';
import { AppError } from '../errors.ts';
import { writeMeta } from '../settings.ts';
import { classifyHandledError, ErrorLog } from './error-log.ts';

let database: AppDatabase;
let log: ErrorLog;
beforeEach(() => {
  ({ database } = openFreshDevice());
  log = new ErrorLog(database);
});

const record = (message: string, stack: string | null = null) => log.recordError(new Error(message), stack, 'app');
/** Errors that differ in more than their numbers. */
const recordMany = (count: number) => {
  // The messages differ in length because digits are replaced before hashing, which would make
  // numbered ones a single record. Index 0 gives "failed", once trimmed.
  for (let index = 0; index < count; index++) record(`failed ${'x'.repeat(index)}`);
};

test('errors that differ only in their numbers are counted as one, also after a restart', () => {
  vi.useFakeTimers({ now: new Date('2026-01-05T02:00:00Z') });
  const stack = 'Error: x\n    at save (app.js:1:2)\n<async>\n    at  tap   (app.js:3:4)';
  record('\n  item 12 is gone\nat shelf 3', stack);
  vi.setSystemTime('2026-01-05T03:00:00Z');
  log = new ErrorLog(database);
  // Both messages hash as "item # is gone", so the stored record is counted up: it keeps its first
  // message but takes the new time.
  record('item 345 is gone', stack);

  const once = {
    hash: expect.stringMatching(/^[0-9a-f]{16}$/),
    at: '2026-01-05T03:00:00.000Z',
    source: 'app',
    message: 'item 12 is gone',
    stack: 'at save (app.js:1:2)\nat tap (app.js:3:4)',
    count: 2,
  };
  expect(log.recentErrors()).toEqual([once]);
  expect(log.takePendingErrors(50)).toEqual([once]);
});

test('what is stored is short and names nobody', () => {
  record('');
  record(
    `kirim ke budi@contoh.id ${'🛵'.repeat(600)}`,
    Array.from({ length: 20 }, (_, line) => `at f${line}`).join('\n'),
  );
  const [error, ...others] = log.recentErrors();
  expect(others).toEqual([]);
  expect(error?.message).toMatch(/^kirim ke <email> 🛵+$/u);
  // Counted in code points, as the length of the string would count each emoji twice.
  expect(Array.from(error?.message ?? '')).toHaveLength(500);
  expect(error?.stack?.split('\n')).toHaveLength(12);
});

test('a full log counts what it knows and takes nothing new until a report empties it', () => {
  recordMany(100);
  record('something else');
  // This hash is already pending, so it is counted despite the full list and returns to the front
  // of the recent ones.
  record('failed ');
  expect(log.pendingErrorCount).toBe(100);
  expect(log.recentErrors()).toHaveLength(10);
  expect(log.recentErrors()[0]).toMatchObject({ message: 'failed', count: 2 });
});

test('what a report carries is lost neither with the app nor with the report', () => {
  recordMany(3);
  const countsAfterRestart = () => new ErrorLog(database).takePendingErrors(50).map(({ count }) => count);
  expect(log.takePendingErrors(2)).toHaveLength(2);
  // The first "failed" is in flight, so this one starts a new pending record. Storage holds the
  // sum of both, hence the 2.
  record('failed ');
  expect(countsAfterRestart().sort()).toEqual([1, 1, 2]);
  log.mergeEventCounts();
  expect(log.pendingErrorCount).toBe(3);

  // Merging has changed the order, so this takes "failed xx" and "failed". The "failed" noted next
  // outlives the delivery, as does "failed x", which leaves two.
  log.takePendingErrors(2);
  record('failed ');
  log.forgetDelivered();
  expect(log.pendingErrorCount).toBe(countsAfterRestart().length);
});

test('an error in a transaction is not rolled back with it', () => {
  expect(() =>
    runInTransaction(database, () => {
      record('no paper');
      throw new Error('no sale');
    }),
  ).toThrow('no sale');
  expect(new ErrorLog(database).pendingErrorCount).toBe(0);
  // While the transaction was open the record stayed in memory only; this call writes it.
  log.persistErrorLog();
  expect(new ErrorLog(database).pendingErrorCount).toBe(1);
});

test.each([
  ['[{"hash":"a","message":"x"},{"message":"y"},7]', [{ hash: 'a', source: 'app', stack: null, count: 1 }]],
  ['[{"hash":"a","message":"x"},{"hash":"b","message":"y","count":"2"}]', []],
  ['{"hash":"a"}', []],
  ['rusak', []],
])('the stored list %s is read as far as it makes sense', (stored, errors) => {
  writeMeta(database, 'recent_errors', stored);
  expect(new ErrorLog(database).recentErrors()).toMatchObject(errors);
});

// PRINT_OFF and SYNC_REQUIRED have matching prefixes but are ruled out before these are tested.
test.each([
  ['PRINTER_OFFLINE', 'printer'],
  ['PRINT_FAILED', 'printer'],
  ['BT_OFF', 'printer'],
  ['SYNC_UNREACHABLE', 'sync'],
  ['PRINT_OFF', null],
  ['SYNC_REQUIRED', null],
  ['INVALID', null],
])('support hears of %s as %s', (code, source) => {
  expect(classifyHandledError(new AppError(code, 'x'))).toBe(source);
});
