import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { createRoutes } from '../server/routes.ts';
import { readSettings } from '../server/settings.ts';
import { database } from '../server/testing/test-database.ts';
import { Phone } from './support/phone.ts';
import { fillSetupWizard, typePin } from './support/steps.ts';

const server = createRoutes({ database, settings: readSettings({ SUPPORT_PASSWORD: 'rahasia' }) });

async function answerAsTeam(number: string, text: string): Promise<void> {
  const headers = { authorization: `Basic ${btoa('tim:rahasia')}`, origin: 'http://localhost' };
  const body = new URLSearchParams({ text, status: 'NEED_INFO' });
  const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
  const request = { method: 'POST', headers, body };
  expect((await server.request(`http://localhost/api/support/${number}`, request, connection)).status).toBe(303);
}

let phone: Phone;
let page: Page;
beforeEach(async () => {
  phone = new Phone();
  await phone.connect(server);
  page = await phone.open();
  await fillSetupWizard(page);
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-help').click();
  return () => phone.discard();
});

async function describeProblem(): Promise<void> {
  await page.getByTestId('support-cat-PRINTER').click();
  await page.getByTestId('support-story').fill('Struk tidak keluar');
  await page.getByTestId('support-whatsapp').fill('081234567890');
}

async function choosePicture(file: string): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('support-gallery').click();
  await (await chooser).setFiles(file);
}

test('a problem is reported without a connection, and the answer read in the app', async () => {
  await phone.disconnect();
  await page.getByTestId('support-help-report').click();
  await page.getByTestId('support-send').click();
  await page.getByText('Pilih jenis kendala dulu.').waitFor();
  await describeProblem();
  await choosePicture('README.md');
  await page.getByText('Foto ini tidak bisa dibaca').waitFor();
  await choosePicture('public/icon-192.png');
  await page.getByRole('button', { name: 'Hapus gambar' }).waitFor();
  await page.getByTestId('support-send').click();
  await page.getByText('Tersimpan, akan terkirim otomatis saat internet tersambung.').waitFor();
  await page.keyboard.press('Escape');

  await phone.connect(server);
  await page.getByTestId('support-help-list').click();
  const row = page.getByTestId(/^support-row-TK/);
  await row.waitFor();
  await answerAsTeam((await row.getAttribute('data-testid'))?.replace('support-row-', '') ?? '', 'Printer apa?');
  await page.getByRole('button', { name: 'Muat ulang' }).click();
  await page.getByText('Baru', { exact: true }).waitFor();
  // The app may have found the answer by itself, and its notice then lies over the row.
  await row.press('Enter');
  await page.getByText('1 gambar terkirim').waitFor();
  await page.getByText('Printer apa?').waitFor();
  await page.getByTestId('support-reply').fill('RPP02');
  await page.getByTestId('support-reply-send').click();
  await page.getByTestId('support-status').getByText('Dikerjakan').waitFor();
  await page.goBack();
  await row.waitFor();
  expect(await page.getByText('Baru', { exact: true }).count()).toBe(0);
});

/** For the service worker: nobody can tap at the notices of a browser without a screen. */
const tapNotice = `registration.getNotifications().then(([notification]) => {
  dispatchEvent(new NotificationEvent('notificationclick', { notification }));
})`;

test('a push message tells of an answer, and its notice leads there', async () => {
  const browser = page.context();
  await browser.grantPermissions(['notifications'], { origin: phone.address });
  await page.getByTestId('support-help-report').click();
  await describeProblem();
  await page.getByTestId('support-send').click();
  const sent = await page.getByText(/^Laporan terkirim/).innerText();
  const number = /TK-[\d-]+\d/.exec(sent)?.[0] ?? '';
  await answerAsTeam(number, 'Printer apa?');

  const news = { title: 'Dibalas', text: 'Ketuk', data: { type: 'support_reply', number } } as const;
  await phone.deliverPushMessage(page, news);
  await page.getByText(`Tim Kovani membalas laporan ${number}.`).waitFor();

  // The phone shows something else of the same address, as a customer sees it.
  const other = await browser.newPage();
  await other.goto(`${phone.address}c/1`);
  await page.close();
  const notices = async () => {
    await phone.deliverPushMessage(other, news);
    return other.evaluate(async () => {
      const app = await navigator.serviceWorker.ready;
      return (await app.getNotifications()).map(({ title }) => title);
    });
  };
  // It may take a moment until the browser knows that nobody looks at the app.
  await expect.poll(notices, { interval: 500 }).toContain('Dibalas');

  page = await phone.open();
  await page.getByText('Siapa yang bertugas?').waitFor();
  await browser.serviceWorkers()[0]?.evaluate(tapNotice);
  await page.getByText('Ani', { exact: true }).click();
  await typePin(page, '1234');
  await page.getByText('Printer apa?').waitFor();
  expect(phone.problems).toEqual([]);
});
