import { type AddressInfo, createServer } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { MailRequest } from '../src/core/server-api/messages.ts';
import { daysAgo } from '../src/core/time.ts';
import { database } from './testing/test-database.ts';
import { openStore, startServer, type TestDevice } from './testing/test-server.ts';

/** As much of a mail server as it takes to be given a mail. It knows nobody named "nobody", and may take no mail for others. */
let received = '';
let isRelayClosed = false;
const mailServer = createServer((connection) => {
  const say = (line: string) => connection.write(`${line}\r\n`);
  say('220 ready');
  let isMail = false;
  connection.on('data', (data) => {
    const text = data.toString();
    if (isMail) {
      received += text;
      if (!received.endsWith('\r\n.\r\n')) return;
      isMail = false;
      say('250 taken');
    } else if (text.startsWith('DATA')) {
      isMail = true;
      say('354 go on');
    } else
      say(
        text.includes('nobody')
          ? '550 unknown'
          : text.startsWith('RCPT') && isRelayClosed
            ? '550 5.7.1 relaying denied'
            : '250 ok',
      );
  });
});
beforeAll(() => new Promise<void>((ready) => void mailServer.listen(0, '127.0.0.1', ready)));
afterAll(() => {
  mailServer.close();
});

const mail: MailRequest = {
  to: 'ani@example.com',
  subject: 'Laporan harian',
  message: 'Omzet: Rp1.000',
  replyTo: null,
  fromName: 'Bengkel Maju',
};

const start = () =>
  startServer({
    SMTP_URL: `smtp://127.0.0.1:${(mailServer.address() as AddressInfo).port}`,
    MAIL_FROM: 'kasir@example.com',
  });

/** A store that has had data on the server for so long. */
async function openOldStore(days: number): Promise<TestDevice> {
  const device = await openStore(start());
  const change = {
    table: 'customers',
    id: 'c',
    op: 'UPSERT',
    updatedAt: '2026-01-01T00:00:00.000Z',
    data: { id: 'c' },
  };
  await device.ask('POST', 'sync/push', { changes: [change] });
  await database.query('UPDATE stores SET created_at = $2 WHERE id = $1', [device.token.split('.')[0], daysAgo(days)]);
  return device;
}

test('a mail goes out in the name of the shop', async () => {
  const device = await openOldStore(1);
  expect(await device.ask('GET', 'devices/email')).toEqual({ enabled: true, missing: null });
  await device.ask('POST', 'devices/email', { ...mail, replyTo: 'other@example.com' });
  expect(received).toMatch(/^From: Bengkel Maju <kasir@example.com>\r\nTo: ani@example.com\r\n/m);
  expect(received).toContain('Omzet: Rp1.000');
  expect(received).not.toContain('other@example.com');
});

test('after a lost answer nobody gets the report of a day again, but as many samples as they want', async () => {
  const device = await openOldStore(1);
  received = '';
  for (const change of [
    { subject: 'Senin', day: '2026-01-05' },
    { subject: 'Senin lagi', day: '2026-01-05' },
    { subject: 'Senin untuk Budi', day: '2026-01-05', to: 'budi@example.com' },
    { subject: 'Selasa', day: '2026-01-06' },
    { subject: 'Contoh' },
    { subject: 'Contoh lagi' },
  ]) {
    await device.ask('POST', 'devices/email', { ...mail, ...change });
  }
  const subjects = [...received.matchAll(/^Subject: (.+)\r$/gm)].map(([, subject]) => subject);
  expect(subjects).toEqual(['Senin', 'Senin untuk Budi', 'Selasa', 'Contoh', 'Contoh lagi']);
});

test('who can’t be reached is told to check the address only where that is wrong, and the log says why', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const device = await openOldStore(1);
  const refusal = async (to: string) => (await device.send('POST', 'devices/email', { ...mail, to })).json();
  expect(await refusal('nobody@example.com')).toMatchObject({
    code: 'EMAIL_FAILED',
    message: expect.stringContaining('alamat'),
  });
  isRelayClosed = true;
  expect(await refusal('ani@example.com')).toMatchObject({ message: expect.stringContaining('Server email') });
  isRelayClosed = false;
  expect(logged.mock.calls).toEqual([['a mail was not sent: EENVELOPE 550'], ['a mail was not sent: EENVELOPE 550']]);
});

test('who has just opened a store can’t write to anybody, and many stores can’t flood one person', async () => {
  for (const [stranger, missing] of [
    [await openStore(start()), 'Cadangkan dulu'],
    [await openOldStore(0.9), 'besok'],
  ] as const) {
    expect(await stranger.ask('GET', 'devices/email')).toEqual({
      enabled: false,
      missing: expect.stringContaining(missing),
    });
    await expect(stranger.ask('POST', 'devices/email', mail)).rejects.toThrow('EMAIL_TOO_EARLY');
  }
  const stores = [await openOldStore(2), await openOldStore(40)];
  const send = (count: number) =>
    (stores[count % 2] as TestDevice).ask('POST', 'devices/email', { ...mail, to: 'a@b.id' });
  for (let count = 0; count < 20; count++) await send(count);
  await expect(send(20)).rejects.toThrow('TOO_MANY_REQUESTS');
});

test('a server that can’t send mail says so', async () => {
  const device = await openStore(startServer());
  expect(await device.ask('GET', 'devices/email')).toEqual({
    enabled: false,
    missing: 'Server belum disiapkan untuk mengirim email.',
  });
  await expect(device.ask('POST', 'devices/email', mail)).rejects.toThrow('EMAIL_DISABLED');
});
