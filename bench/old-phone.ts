import { setTimeout as pause } from 'node:timers/promises';
import { serveStatic } from '@hono/node-server/serve-static';
import type { Page } from 'playwright-core';
import { createServer } from '../server/app.ts';
import installChromium from '../tests/support/chromium.ts';
import { Phone } from '../tests/support/phone.ts';
import { typePin } from '../tests/support/steps.ts';
import { type Timing, timingOf } from './measure.ts';

const rounds = 7;

/** What a user of a slow phone waits for, in the built app with this store. */
export async function measureOldPhone(storeFile: string): Promise<{ coldStart: Timing; search: Timing }> {
  installChromium();
  const phone = new Phone();
  await phone.connect(serverWithStore(storeFile));
  await importStore(phone);
  // The first start makes the indexes, and keeps the app on the phone.
  await (await phone.open()).evaluate(() => navigator.serviceWorker.ready);

  const coldStarts: number[] = [];
  const searches: number[] = [];
  for (let round = 0; round < rounds; round++) {
    await phone.kill();
    await phone.switchOn();
    // The browser does much of its own in its first seconds.
    await pause(2000);
    const page = await phone.whileSlower(6, async () => {
      const opened = await phone.open();
      const seenAt = await timeOf(opened, /Siapa yang bertugas\?.*Ani/);
      coldStarts.push(seenAt - (await opened.evaluate(() => performance.timeOrigin)));
      return opened;
    });
    searches.push(await timeSearch(phone, page));
  }
  await phone.discard();
  return { coldStart: timingOf(coldStarts), search: timingOf(searches) };
}

function serverWithStore(storeFile: string) {
  const sqliteFolder = 'node_modules/@sqlite.org/sqlite-wasm/dist';
  const server = createServer('dist/app');
  server.get('/bench/store', serveStatic({ path: storeFile }));
  server.get('/bench/import-store.js', serveStatic({ root: '.' }));
  server.get(
    '/bench/sqlite/*',
    serveStatic({ root: sqliteFolder, rewriteRequestPath: (path) => path.replace('/bench/sqlite', '') }),
  );
  return server;
}

/** In a page without the app: only one can have the store's files open. */
async function importStore(phone: Phone): Promise<void> {
  const page = await (await phone.switchOn()).newPage();
  await page.goto(`${phone.address}icon.svg`);
  await page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        const worker = new Worker('/bench/import-store.js', { type: 'module' });
        worker.onmessage = resolve;
        worker.onerror = ({ message }) => reject(new Error(message));
      }),
  );
  await page.close();
}

/** From the last letter of a search for goods until the list shows what it found. */
async function timeSearch(phone: Phone, page: Page): Promise<number> {
  await page.getByText('Ani', { exact: true }).click();
  await typePin(page, '1234');
  await page.getByTestId('home-goods').click();
  await page.getByPlaceholder('Cari nama, SKU, barcode').click();
  return phone.whileSlower(4, async () => {
    let typedAt = 0;
    for (const letter of 'busi vario 11') {
      await pause(100);
      typedAt = Date.now();
      // Thumbs don't wait for the phone.
      void page.keyboard.type(letter);
    }
    // One letter earlier, number 121 was there too.
    return (await timeOf(page, /Busi Vario 11\b(?!.*Busi Vario 121\b)/)) - typedAt;
  });
}

/** The time at which the page first showed such a text. */
async function timeOf(page: Page, text: RegExp): Promise<number> {
  const seenAt = await page.waitForFunction(
    (pattern) => {
      // biome-ignore lint/performance/useDomNodeTextContent: what is drawn but not yet seen doesn't count
      const seen = document.body.innerText;
      return new RegExp(pattern, 's').test(seen) && performance.timeOrigin + performance.now();
    },
    text.source,
    { polling: 'raf', timeout: 60_000 },
  );
  return Number(await seenAt.jsonValue());
}
