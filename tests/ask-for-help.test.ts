import { Hono } from 'hono';
import { expect, test } from 'vitest';
import { createApi } from '../server/api.ts';
import { createServer } from '../server/app.ts';
import { readSettings } from '../server/settings.ts';
import { createSupportDesk } from '../server/support/desk.ts';
import { database } from '../server/testing/test-database.ts';
import { Phone } from './support/phone.ts';
import { fillSetupWizard } from './support/steps.ts';

const context = { database, settings: readSettings({ SUPPORT_PASSWORD: 'rahasia' }) };
const server = new Hono()
  .route('/', createSupportDesk(context))
  .route('/', createApi(context))
  .route('/', createServer('dist/app'));

async function answerAsTeam(number: string, text: string): Promise<void> {
  const headers = { authorization: `Basic ${btoa('tim:rahasia')}`, origin: 'http://localhost' };
  const body = new URLSearchParams({ text, status: 'NEED_INFO' });
  const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
  const request = { method: 'POST', headers, body };
  expect((await server.request(`http://localhost/api/support/${number}`, request, connection)).status).toBe(303);
}

test('a problem is reported without a connection, and the answer read in the app', async () => {
  const phone = new Phone();
  try {
    await phone.connect(server);
    const page = await phone.open();
    await fillSetupWizard(page);
    await phone.disconnect();
    await page.getByTestId('home-settings').click();
    await page.getByTestId('settings-help').click();
    await page.getByTestId('support-help-report').click();
    await page.getByTestId('support-send').click();
    await page.getByText('Pilih jenis kendala dulu.').waitFor();
    await page.getByTestId('support-cat-PRINTER').click();
    await page.getByTestId('support-story').fill('Struk tidak keluar');
    await page.getByTestId('support-whatsapp').fill('081234567890');
    const chooser = page.waitForEvent('filechooser');
    await page.getByTestId('support-gallery').click();
    await (await chooser).setFiles('public/icon-192.png');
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
  } finally {
    await phone.discard();
  }
});
