import { type AddressInfo, createServer } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { MailRequest } from '../src/core/server-api.ts';
import { openStore, startServer } from './testing/test-server.ts';

/** As much of a mail server as it takes to be given a mail. It knows nobody named "nobody". */
let received = '';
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
    } else say(text.includes('nobody') ? '550 unknown' : '250 ok');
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

test('a mail goes out in the name of the shop', async () => {
  const SMTP_URL = `smtp://127.0.0.1:${(mailServer.address() as AddressInfo).port}`;
  const device = await openStore(startServer({ SMTP_URL, MAIL_FROM: 'kasir@example.com' }));
  expect(await device.ask('GET', 'devices/email')).toEqual({ enabled: true });
  await device.ask('POST', 'devices/email', mail);
  expect(received).toMatch(/^From: Bengkel Maju <kasir@example.com>\r\nTo: ani@example.com\r\n/m);
  expect(received).toContain('Omzet: Rp1.000');
  await expect(device.ask('POST', 'devices/email', { ...mail, to: 'nobody@example.com' })).rejects.toThrow(
    'EMAIL_FAILED',
  );
});

test('a server that can’t send mail says so', async () => {
  const device = await openStore(startServer());
  expect(await device.ask('GET', 'devices/email')).toEqual({ enabled: false });
  await expect(device.ask('POST', 'devices/email', mail)).rejects.toThrow('EMAIL_DISABLED');
});
