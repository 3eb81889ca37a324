import { setTimeout as pause } from 'node:timers/promises';
import { serveStatic } from '@hono/node-server/serve-static';
import type { Locator, Page } from 'playwright-core';
import { createServer } from '../server/app.ts';
import installChromium from '../tests/support/chromium.ts';
import { Phone } from '../tests/support/phone.ts';
import { type Timing, timingOf } from './measure.ts';
import type { Past } from './past.ts';
import { AppThreads, longestTask } from './processor-time.ts';

const rounds = 5;

export interface PhoneTimes {
  /** What the steps of a day cost until the screen shows what came of them, by their names. */
  steps: Map<string, Timing>;
  /** The same the second time, which is what a cashier feels all day. */
  stepsAgain: Map<string, Timing>;
  backup: { longestStep: number; whole: number; bytes: number };
}

/** The steps of a day in the built app with this store, in milliseconds of processor time. */
export async function measureSteps(storeFile: string, past: Past): Promise<PhoneTimes> {
  installChromium();
  const phone = new Phone();
  try {
    await phone.connect(serverWithStore(storeFile));
    await importStore(phone);
    // The first start makes the indexes, keeps the app on the phone and backs the store up.
    const first = await phone.open();
    await first.evaluate(() => navigator.serviceWorker.ready);
    while ((await newestBackupSize(first)) === 0) await pause(1000);
    await (await AppThreads.of(first)).rest();

    const times: StepTimes = new Map();
    const timesAgain: StepTimes = new Map();
    for (let round = 0; round < rounds; round++) {
      await phone.kill();
      await phone.switchOn();
      await new Day(await phone.open()).pass(round, past, times, timesAgain);
    }
    const backup = await measureBackup(phone);
    const timings = (of: StepTimes) => new Map(Array.from(of, ([name, list]) => [name, timingOf(list)]));
    return { steps: timings(times), stepsAgain: timings(timesAgain), backup };
  } finally {
    await phone.discard();
  }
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

type StepTimes = Map<string, number[]>;

class Day {
  private threads: AppThreads | undefined;
  private times: StepTimes = new Map();

  constructor(private readonly page: Page) {}

  async pass(round: number, past: Past, times: StepTimes, timesAgain: StepTimes): Promise<void> {
    const { page } = this;
    this.times = times;
    await textSeen(page, /Siapa yang bertugas\?.*Ani/);
    this.threads = await AppThreads.of(page);
    this.note('Start to sign-in', this.threads.time());
    await page.getByText('Ani', { exact: true }).click();
    for (const digit of '1234') await page.getByRole('button', { name: digit, exact: true }).click();
    await this.tap('PIN to home', page.getByRole('button', { name: 'OK' }), /Jual sparepart/);

    await this.work(round, past);
    await page.goBack();
    this.times = timesAgain;
    await this.work(rounds + round, past);
  }

  /** What happens at the counter, from home to a report. Each time with another vehicle. */
  private async work(turn: number, past: Past): Promise<void> {
    const { page } = this;
    const at = (id: string) => page.getByTestId(id);
    await this.tap('Open the cashier', at('home-goods'), /Stok \d/);
    await this.tap('Goods into the cart', page.getByText(/^Stok \d/).first(), /Keranjang \(1\)/i);
    await page.getByRole('tab', { name: 'Keranjang (1)' }).click();
    await this.tap('Open the payment sheet', at('sale-pay'), /Selesaikan/);
    await page.getByLabel('Uang diterima').fill('50000');
    await this.tap('Save the sale', at('pay-finish'), /Transaksi tersimpan/);
    await at('sale-done').click();
    await page.goBack();

    await this.tap('Open the check-in', at('home-entry'), /KM saat masuk/);
    await at('plate-field').fill(`B ${1100 + turn} XYA`);
    await page.getByText(/^Pemilik: /).waitFor();
    await at('entry-km').fill(`${1100 + past.orders}`);
    await at('complaint-Rem').click();
    await at('entry-add-line').click();
    await at('add-free').click();
    await at('free-kind-SERVICE').click();
    await at('free-desc').fill('Las knalpot');
    await at('free-price').fill('75000');
    await at('free-ok').click();
    await page.getByText('Simpan · Rp75.000').waitFor();
    await this.tap('Save a check-in', at('entry-save'), /Nomor antrean/);
    await this.tap('Open its order', at('done-open'), /Las knalpot/);
    await page.goBack();

    await this.tap('Open the orders', at('home-orders'), /WO-\d/);
    await page.goBack();
    await at('home-report').click();
    await page.getByText('Omzet jasa').waitFor();
    // Not "Bulan ini", which on the first days of a month has little in it.
    await at('period-custom').click();
    await page.getByLabel('Dari').fill(dayBefore(30));
    await page.getByLabel('Sampai').fill(dayBefore(1));
    // Nobody has sold parts for millions today.
    const ok = page.getByRole('button', { name: 'Pakai' });
    await this.tap('Workshop report of a month', ok, /Omzet part\s*Rp\d+\.\d{3}\.\d{3}/);
  }

  /** Notes what a tap costs until such a text is seen. */
  private async tap(name: string, button: Locator, seen: RegExp): Promise<void> {
    const { page, threads } = this;
    await button.waitFor();
    await threads?.rest();
    const before = threads?.time() ?? 0;
    const isSeen = textSeen(page, seen);
    // Without the checks and the pointer's way there, which would cost the page some time.
    await button.evaluate((element: HTMLElement) => element.click());
    await isSeen;
    this.note(name, (threads?.time() ?? 0) - before);
  }

  private note(name: string, time: number): void {
    this.times.set(name, [...(this.times.get(name) ?? []), time]);
  }
}

const dayBefore = (days: number): string => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);

/**
 * Looks only when something has changed: looking at every frame would cost more on a busy computer. And first without asking
 * what is hidden, for which the browser would have to lay the page out each time.
 */
const textSeen = (page: Page, text: RegExp): Promise<void> =>
  page.evaluate(
    (pattern) =>
      new Promise<void>((resolve) => {
        const wanted = new RegExp(pattern, 's');
        const observer = new MutationObserver(() => {
          if (!wanted.test(document.body.textContent)) return;
          // biome-ignore lint/performance/useDomNodeTextContent: what is drawn but not yet seen doesn't count
          if (!wanted.test(document.body.innerText)) return;
          observer.disconnect();
          // After the browser has painted it.
          requestAnimationFrame(() => setTimeout(resolve));
        });
        observer.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
        // Maybe it is there already.
        document.body.toggleAttribute('data-watched');
      }),
    text.source,
  );

/** The backup that the app makes every day, when somebody asks for it. */
async function measureBackup(phone: Phone): Promise<PhoneTimes['backup']> {
  const page = (await phone.switchOn()).pages().at(-1) as Page;
  await page.goBack();
  await page.getByTestId('home-settings').click();
  await page.getByTestId('settings-backup').click();
  const button = page.getByRole('button', { name: 'Backup sekarang' });
  await button.waitFor();
  const threads = await AppThreads.of(page);
  await threads.rest();
  const before = threads.time();
  const longestStep = await longestTask(page, async () => {
    await button.click();
    await page.getByText('Backup dibuat').waitFor();
  });
  return { longestStep, whole: threads.time() - before, bytes: await newestBackupSize(page) };
}

const newestBackupSize = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const root = await navigator.storage.getDirectory();
    const folder = await root.getDirectoryHandle('backups', { create: true });
    const sizes: { name: string; size: number }[] = [];
    for await (const [name, file] of folder.entries()) {
      if (!(file instanceof FileSystemFileHandle)) continue;
      // The app may have removed it by now.
      const content = await file.getFile().catch(() => null);
      if (content) sizes.push({ name, size: content.size });
    }
    return (
      sizes.filter(({ name }) => !name.endsWith('.crswap')).sort((a, b) => b.name.localeCompare(a.name))[0]?.size ?? 0
    );
  });
