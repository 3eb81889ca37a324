/*
 * Plays both sides of a support ticket: a TestDevice reports, uploads and replies through the
 * server, while visitDesk reads and answers as the team through a support desk on the same
 * database. The clock is set by hand, since closing, reopening and the removal of photos all
 * depend on exact times. What one side writes is checked by what the other gets to read.
 */
import { expect, test, vi } from 'vitest';
import type { TicketAnswer, TicketRequest, TicketsAnswer } from '../../src/core/server-api/support.ts';
import { daysAgo } from '../../src/core/time.ts';
import { readSettings } from '../settings.ts';
import { database } from '../testing/test-database.ts';
import { openStore, startServer, TestDevice } from '../testing/test-server.ts';
import { createSupportDesk } from './desk.ts';

const report: TicketRequest = {
  clientId: 'c1',
  category: 'PRINTER',
  text: 'Struk tidak keluar',
  diag: null,
  reporterUserId: 'u1',
  reporterName: '<b>Ani</b>',
  whatsapp: '0812',
  attachmentIds: ['p1'],
};
const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 1]);

/**
 * Made apart from startServer, so the two sides share nothing but the database.
 */
const desk = createSupportDesk({ database, settings: readSettings({ SUPPORT_PASSWORD: 'rahasia' }) });
const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
/**
 * With a form it posts, without one it gets. The given headers come last, so a test can replace
 * the password or the origin.
 */
const visitDesk = (path: string, form?: Record<string, string>, headers: Record<string, string> = {}) =>
  desk.request(
    `https://server.test/api/support${path}`,
    {
      headers: { authorization: `Basic ${btoa('tim:rahasia')}`, origin: 'https://server.test', ...headers },
      ...(form && { method: 'POST', body: new URLSearchParams(form) }),
    },
    connection,
  );

test('a report, its photo and the answers to it find their way', async () => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  const device = new TestDevice(startServer());
  const { number } = await device.ask<TicketAnswer>('POST', 'support/tickets', report);
  // The first answer got lost.
  expect(await device.ask('POST', 'support/tickets', report)).toMatchObject({ number });
  await device.ask('PUT', `support/tickets/${number}/attachments/p1`, jpeg);
  // Five bytes under the same id: the desk must still show the first four further down, as a photo
  // that has arrived isn't replaced.
  await device.ask('PUT', `support/tickets/${number}/attachments/p1`, new Uint8Array([...jpeg, 2]));

  const page = await (await visitDesk(`/${number}`)).text();
  expect(page).toContain('&lt;b&gt;Ani&lt;/b&gt;');
  expect(new Uint8Array(await (await visitDesk(`/${number}/photos/p1`)).arrayBuffer())).toEqual(jpeg);
  vi.setSystemTime('2026-01-05T03:00:00Z');
  expect((await visitDesk(`/${number}`, { text: 'Printer apa?', status: 'NEED_INFO' })).status).toBe(303);

  const list = 'support/tickets?since=2026-01-05T02:00:00.000Z';
  const answer = await device.send('GET', list);
  expect((JSON.parse(await answer.text()) as TicketsAnswer).tickets).toMatchObject([
    {
      status: 'NEED_INFO',
      lastReplyAt: '2026-01-05T03:00:00.000Z',
      messages: [
        { from: 'REPORTER', attachments: [{ id: 'p1', uploaded: true }] },
        { from: 'TEAM', text: 'Printer apa?' },
      ],
    },
  ]);
  // Nothing has changed since the list was read, so its etag must spare sending it again.
  const known = { 'if-none-match': answer.headers.get('etag') as string };
  expect((await device.send('GET', list, undefined, known)).status).toBe(304);
  // An answer to NEED_INFO puts the ticket back to IN_PROGRESS. The three messages are the report,
  // the team's question and this reply.
  const reply = { clientId: 'c2', text: 'RPP02' };
  expect(await device.ask('POST', `support/tickets/${number}/messages`, reply)).toMatchObject({
    status: 'IN_PROGRESS',
    messages: { length: 3 },
  });
});

test('a closed report can be opened again for two weeks', async () => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  const device = new TestDevice(startServer());
  const { number } = await device.ask<TicketAnswer>('POST', 'support/tickets', report);
  const change = (action: string) =>
    device.ask('POST', `support/tickets/${number}/${action}`, { clientId: 'c3', text: 'x' });
  expect(await change('close')).toMatchObject({ status: 'DONE', canReopen: true });
  // Closing stored no message with the id c3, so this counts as a new reply and not as a repeat,
  // and is refused.
  await expect(change('messages')).rejects.toThrow('TICKET_CLOSED');
  expect(await change('reopen')).toMatchObject({ status: 'IN_PROGRESS', canReopen: false });
  await change('close');
  // Fourteen days to the second after closing is already too late, because closedAt must be later
  // than that limit.
  vi.setSystemTime('2026-01-19T02:00:00Z');
  await expect(change('reopen')).rejects.toThrow('TICKET_CLOSED');
});

test('photos are deleted 90 days after the last that happened to their report', async () => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  const server = startServer();
  const device = new TestDevice(server);
  const { number } = await device.ask<TicketAnswer>('POST', 'support/tickets', report);
  // Removal only runs when a ticket is really added. A new device makes sure of that, since the
  // same report from the first one would count as a repeat.
  const photos = async () => {
    // Anybody's report sets it off.
    await new TestDevice(server).ask('POST', 'support/tickets', report);
    // Starts a second after the ticket was opened, so it is listed only because the upload, and
    // later the removal, moved its updated_at.
    const { tickets } = await device.ask<TicketsAnswer>('GET', 'support/tickets?since=2026-01-05T02:00:01.000Z');
    return tickets.flatMap(({ messages }) => messages[0]?.attachments);
  };
  vi.setSystemTime('2026-01-06T02:00:00Z');
  await device.ask('PUT', `support/tickets/${number}/attachments/p1`, jpeg);
  // Exactly 90 days after the upload, which was the ticket's last change. The photo goes only when
  // that change is older than 90 days, hence one second later.
  vi.setSystemTime('2026-04-06T02:00:00Z');
  expect(await photos()).toEqual([{ id: 'p1', uploaded: true, removed: false }]);
  vi.setSystemTime('2026-04-06T02:00:01Z');
  expect(await photos()).toEqual([{ id: 'p1', uploaded: false, removed: true }]);
  expect((await visitDesk(`/${number}/photos/p1`)).status).toBe(404);
});

test('a token that the server has forgotten keeps nobody from asking for help, one that has run out is renewed', async () => {
  const device = await openStore(startServer());
  await database.query('UPDATE tokens SET good_until = $2 WHERE device_id = $1', [device.id, daysAgo(1)]);
  await expect(device.ask('GET', 'support/tickets')).rejects.toThrow('TOKEN_EXPIRED');
  // Without its row the token is unknown rather than expired, and the installation goes on without
  // a device.
  await database.query('DELETE FROM tokens WHERE device_id = $1', [device.id]);
  expect(await device.ask('GET', 'support/tickets')).toEqual({ tickets: [] });
});

test.each([
  ['without the password', { authorization: '' }, 401],
  ['from another site', { origin: 'https://other.test' }, 403],
])('nobody answers in the name of the team %s', async (_, headers, status) => {
  // Ticket numbers carry a day, so there is no TK-1. The status shows that the headers are refused
  // before the ticket is looked for.
  expect((await visitDesk('/TK-1', { text: 'x', status: 'DONE' }, headers)).status).toBe(status);
});
