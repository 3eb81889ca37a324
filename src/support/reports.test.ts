/*
 * Runs the support calls of a test shop against a test server and checks what is left on the
 * device afterwards: queued reports, photos, replies, notices of new answers, and who may see
 * them. A test decides with `serve` which requests fail, and calls it again to let them through,
 * so one test can follow a report from failure to arrival. Until the first `serve` a report can't
 * get a number and stays queued. Waiting is played by setting the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { database as testDatabase } from '../../server/testing/test-database.ts';
import { startServer } from '../../server/testing/test-server.ts';
import type { AppServices } from '../core/services.ts';
import { writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import type { SendRequest } from '../platform/http.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { checkSupportReplies, checkSupportWhenDue, refreshSupport } from './refresh-tickets.ts';
import type { ProblemReport } from './submit-report.ts';

let store: TestStore;
// Tests change the session, the server's answers and the stored photos of their store, so each one
// starts with its own.
beforeEach(() => {
  store = openWorkshop();
});

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xd9]);
/**
 * Valid as it stands, so a test names just the part it is about. The WhatsApp number is there
 * because a report without it is refused when the device has no server token.
 */
const report = (change: Partial<ProblemReport> = {}): ProblemReport => ({
  category: 'PRINTER',
  text: 'Struk tidak keluar',
  whatsapp: '0812',
  photos: [jpeg],
  place: { lastScreen: 'help', locale: 'id-ID' },
  ...change,
});

/**
 * `offline` makes the request throw, as a broken connection does. The other form is a real answer
 * with an error status, whose `code` can turn the same status from "try later" into a refusal.
 */
type Stop = 'offline' | { status: number; code?: string };

/** Lets the server answer, but for requests whose method and path begin so. Gives what the device has asked for. */
function serve(stops: Record<string, Stop> = {}): string[] {
  const server = startServer();
  const asked: string[] = [];
  const answer: SendRequest = async (address, request) => {
    // Without the common prefix a photo upload reads `PUT /TK-…/attachments/…`, which is what the
    // keys of `stops` are compared with. Only the path is taken, so a `since` in the query never
    // shows up here.
    const call = `${request.method} ${new URL(address).pathname.replace('/api/v1/support/tickets', '')}`;
    // Noted before any stop applies, so failed requests count too. Numbers and ids are masked to
    // let tests compare whole lists.
    asked.push(call.replace(/TK-[\d-]+/, 'TK').replace(/[\w-]{36}/, 'id'));
    // The start of the unmasked call decides, and the first entry that fits wins. `PUT /TK` stops
    // photos but lets the report through, while `POST` stops new reports and replies alike.
    const stop = Object.entries(stops).find(([start]) => call.startsWith(start))?.[1];
    if (stop === 'offline') throw new Error('offline');
    return stop
      ? Response.json({ code: stop.code, message: 'Ditolak' }, { status: stop.status })
      : server(address, request);
  };
  // Replaces the earlier answer function, so the latest `serve` in a test is the one that counts.
  store.server.answer = answer;
  return asked;
}

const photosLeft = () => store.supportPhotos.files.size;

test('a report that is made without a connection goes out later, with its photo', async () => {
  const { call } = store;
  // Being offline is no error for the caller: the report is accepted with `number` null and its
  // photo is kept.
  const { clientId, number } = await call.support.submitReport(report());
  expect([number, photosLeft()]).toEqual([null, 1]);
  expect(await call.support.loadSupportTickets()).toMatchObject([{ number: null, status: 'PENDING', sendError: null }]);

  serve();
  await call.support.refreshSupport();
  expect(await call.support.loadSupportTicket(clientId)).toMatchObject({
    number: expect.stringMatching(/^TK-\d{8}-\d{6}$/),
    status: 'RECEIVED',
    messages: [{ text: 'Struk tidak keluar', attachments: [{ uploaded: true }] }],
  });
  // Still one entry: the queued report has become the ticket and does not stand beside it. The
  // photo leaves the device once it is uploaded.
  expect([(await call.support.loadSupportTickets()).length, photosLeft()]).toEqual([1, 0]);
});

test.each<[string, Stop]>([
  ['the server is busy', { status: 503 }],
  ['the token has run out', { status: 401 }],
  ['the line is slow', { status: 408 }],
  ['the server has too much to do', { status: 429 }],
  ['the connection breaks', 'offline'],
  ['a proxy finds it too large', { status: 413 }],
])('a photo stays until it has arrived when %s, and the report is not sent twice', async (_, stop) => {
  const { call } = store;
  serve({ 'PUT /TK': stop });
  // Only the upload is stopped, so the report itself has arrived and has its number.
  expect((await call.support.submitReport(report())).number).not.toBeNull();
  expect(photosLeft()).toBe(1);
  const asked = serve();
  await call.support.refreshSupport();
  // This list starts empty with the second `serve`. A second `POST` in it would mean that the team
  // gets the same report twice.
  expect(asked.filter((request) => !request.startsWith('GET'))).toEqual(['PUT /TK/attachments/id']);
  expect(photosLeft()).toBe(0);
});

// The last column says whether the report stays queued. Status 429 is final here because of its
// code; a bare 429 leaves a reply waiting in the test further down.
test.each<[string, Stop, boolean]>([
  ['refused for what it says', { status: 400, code: 'VALIDATION' }, false],
  ['one too many for today', { status: 429, code: 'TOO_MANY_TICKETS' }, false],
  ['not looked at, because the token has run out', { status: 401 }, true],
  ['met by a server in trouble', { status: 500 }, true],
])('a report that is %s', async (_, stop, isKept) => {
  const { call } = store;
  serve({ POST: stop });
  const sent = call.support.submitReport(report());
  // A refusal reaches the sender at once, under the field `report`, which is the mark the report
  // screen reads for its general error.
  if (isKept) expect(await sent).toMatchObject({ number: null });
  else await expect(sent).rejects.toMatchObject({ message: 'Ditolak', field: 'report' });
  expect([(await call.support.loadSupportTickets()).length, photosLeft()]).toEqual(isKept ? [1, 1] : [0, 0]);
});

test('a report that was refused later waits for its user to give it up, and holds back no other', async () => {
  const { call } = store;
  const { clientId } = await call.support.submitReport(report());
  // The report was queued offline, so this refusal comes during a refresh, when no form is open to
  // show it. It is kept as `sendError` on the entry instead.
  serve({ POST: { status: 400 } });
  await call.support.refreshSupport();
  expect(await call.support.loadSupportTicket(clientId)).toMatchObject({ sendError: 'Ditolak' });
  serve();
  await call.support.submitReport(report({ photos: [] }));
  // The older, refused report is still in the queue, yet the newer one has gone out past it.
  expect(await call.support.loadSupportTickets()).toMatchObject([{ status: 'PENDING' }, { status: 'RECEIVED' }]);
  await call.support.discardQueuedReport(clientId);
  expect([(await call.support.loadSupportTickets()).length, photosLeft()]).toEqual([1, 0]);
});

test('a reply waits in its thread, and a refused one comes back to who wrote it', async () => {
  const { call } = store;
  serve();
  const { clientId } = await call.support.submitReport(report());
  const messages = async () => (await call.support.loadSupportTicket(clientId))?.messages;
  await expect(call.support.sendReply(clientId, '  ')).rejects.toThrow('Tulis balasan dulu.');
  serve({ POST: { status: 429 } });
  await call.support.sendReply(clientId, 'Sudah dicoba');
  // The empty object matches any message, here the report's own text, which opens the thread.
  expect(await messages()).toMatchObject([{}, { text: 'Sudah dicoba', pending: true }]);
  serve();
  await call.support.refreshSupport();
  expect((await messages())?.map(({ pending }) => pending)).toEqual([undefined, undefined]);

  await call.support.ticketAction(clientId, 'close');
  await expect(call.support.sendReply(clientId, 'Lagi')).rejects.toMatchObject({ code: 'TICKET_CLOSED' });
  // The reply to the closed ticket was refused outright and has not been left in the thread.
  expect(await messages()).toHaveLength(2);
});

test('a new answer is announced to who may read it, and only when the app has found it by itself', async () => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  const { call, services } = store;
  serve();
  const { number } = await call.support.submitReport(report());
  // Writes an answer of the team straight into the server's database, stamped with the set clock,
  // then fetches and gives the number in the notice, if there is one.
  const answerAndFetch = async (fetch: (services: AppServices) => Promise<void>) => {
    await testDatabase.query(
      "INSERT INTO support_messages SELECT install, number, $2, true, 'Coba lagi', $2 FROM support_tickets WHERE number = $1",
      [number, nowIso()],
    );
    await fetch(services);
    return (await call.support.loadReplyNotice())?.number;
  };
  expect(await answerAndFetch(refreshSupport)).toBeUndefined();
  expect(await call.support.loadSupportTickets()).toMatchObject([{ unread: 1 }]);
  // One second short of 15 minutes since the last fetch, so only the queue is sent and the new
  // answer goes unseen. At 02:15:00 the pause is exactly over, which is enough.
  vi.setSystemTime('2026-01-05T02:14:59Z');
  expect(await answerAndFetch(checkSupportWhenDue)).toBeUndefined();
  vi.setSystemTime('2026-01-05T02:15:00Z');
  expect(await answerAndFetch(checkSupportWhenDue)).toBe(number);
  await call.support.markTicketSeen(number as string);
  expect(await call.support.loadSupportTickets()).toMatchObject([{ unread: 0 }]);
  // Marking the ticket as seen clears its unread count but not the notice, which stays until
  // another replaces it.
  const firstNotice = await call.support.loadReplyNotice();
  // Who came by a push message reads the answer already.
  await call.support.refreshPushedTicket(number as string);
  // The push was opened at 02:15:00, so 119 seconds have passed and the ticket still counts as
  // being read. At 02:17:00 it is 120 seconds, the limit is reached and a notice with a later
  // `foundAt` is made.
  vi.setSystemTime('2026-01-05T02:16:59Z');
  await answerAndFetch(checkSupportReplies);
  expect(await call.support.loadReplyNotice()).toEqual(firstNotice);
  vi.setSystemTime('2026-01-05T02:17:00Z');
  await answerAndFetch(checkSupportReplies);
  expect(await call.support.loadReplyNotice()).not.toEqual(firstNotice);
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await call.support.loadReplyNotice()).toBeNull();
});

// Text is measured after trimming, so the second case has 9 letters. An emoji counts as one letter
// though its string length is 2: 2,000 of them pass the limit and the next check, for WhatsApp,
// speaks up.
test.each<[Partial<ProblemReport>, string]>([
  [{ category: null, text: '' }, 'Pilih jenis kendala dulu.'],
  [{ text: '  sembilan9  ' }, 'Ceritakan sedikit lebih panjang (paling sedikit 10 huruf).'],
  [{ text: '🙂'.repeat(2001) }, 'Cerita terlalu panjang (paling banyak 2.000 huruf).'],
  [{ text: '🙂'.repeat(2000), whatsapp: ' ' }, 'Isi nomor WhatsApp supaya tim bisa menghubungi Anda.'],
  [{ photos: [jpeg, jpeg, jpeg, jpeg] }, 'Paling banyak 3 gambar.'],
])('a report with %o is refused', async (change, message) => {
  await expect(store.call.support.submitReport(report(change))).rejects.toThrow(message);
  expect(photosLeft()).toBe(0);
});

test('whoever leads the shop sees all reports, others see their own', async () => {
  const { call, database } = store;
  // With a token stored, the report below is accepted without a WhatsApp number.
  writeSetting(database, 'server.access', { token: 'secret' });
  const { clientId } = await call.support.submitReport(report({ whatsapp: '' }));
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(await call.support.loadSupportTicket(clientId)).toBeNull();
  // Somebody else's report gives the same `NOT_FOUND` as one that doesn't exist.
  await expect(call.support.discardQueuedReport(clientId)).rejects.toMatchObject({ code: 'NOT_FOUND' });
  await call.support.submitReport(report());
  const countFor = async () => (await call.support.loadSupportTickets()).length;
  expect(await countFor()).toBe(1);
  // Without a staff session the shop's whole list is visible, Budi's report included.
  store.services.session = null;
  expect(await countFor()).toBe(2);
});
