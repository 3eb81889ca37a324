import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { serve } from '@hono/node-server';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { createServer } from '../../server/app.ts';
import type { PushedNews } from '../../src/core/server-api/push-messages.ts';
import { findBarriers } from './barriers.ts';
import { findChromium } from './chromium.ts';

const browserOptions = [
  '--headless',
  '--disable-gpu',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--no-first-run',
  '--lang=id',
  '--remote-debugging-port=0',
  // Chromium refuses to start as root otherwise.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/** How long a journey waits for anything: for what hangs, not for what is slow, as in vitest.config.ts. */
const patience = 3 * 60_000;

/** A phone with the app in its browser. What the browser has stored stays when it is closed, or killed. */
export class Phone {
  /** Errors that pages wrote to their consoles, and the barriers that were sought. */
  readonly problems: string[] = [];
  /** Looks at each screen that somebody goes back from; this takes a moment, so a journey past many screens does it for all. */
  seeksBarriers = false;
  private readonly storage = mkdtempSync(join(tmpdir(), 'kovani-phone-'));
  private process: ChildProcess | undefined;
  private browser: Browser | undefined;
  private server: ReturnType<typeof serve> | undefined;
  private port = 0;

  get address(): string {
    return `http://localhost:${this.port}/`;
  }

  /** Starts the browser, unless it runs already. */
  async switchOn(): Promise<BrowserContext> {
    this.browser ??= await this.startBrowser();
    return this.browser.contexts()[0] as BrowserContext;
  }

  /** Starts the app in a new window, as after a tap on its icon. */
  async open({ width, height } = { width: 360, height: 800 }): Promise<Page> {
    const page = await (await this.switchOn()).newPage();
    await page.setViewportSize({ width, height });
    page.on('pageerror', (error) => this.problems.push(String(error)));
    page.on('console', (message) => {
      // The browser complains about every request that finds no connection; the app must only bear it. Some of this is
      // heard only once the server is back, which itself refuses nobody, but closes lines that nobody has used for long.
      const isConnection = (this.server ? /net::ERR_(CONNECTION|SOCKET)_/ : /net::ERR_/).test(message.text());
      if (message.type() === 'error' && !isConnection) this.problems.push(message.text());
    });
    // After a dialog has closed itself, the browser needs a moment for its history. Thumbs take longer than that.
    const goBack = page.goBack.bind(page);
    page.goBack = async (options) => {
      if (this.seeksBarriers) this.problems.push(...(await findBarriers(page)));
      await page.waitForTimeout(100);
      return goBack(options);
    };
    await page.goto(this.address);
    return page;
  }

  /** The server that the phone got the app from answers; the first call starts it. */
  async connect(app = createServer('dist/app')): Promise<void> {
    this.port = await new Promise((resolve) => {
      this.server = serve({ fetch: app.fetch, port: this.port }, ({ port }) => resolve(port));
    });
  }

  /** From now on nothing answers any more. */
  async disconnect(): Promise<void> {
    const { server } = this;
    if (!server) return;
    this.server = undefined;
    const closed = new Promise((resolve) => server.close(resolve));
    if ('closeAllConnections' in server) server.closeAllConnections();
    await closed;
  }

  /** Brings the app a push message, as the push service of the browser's maker would; any page of the app's address helps. */
  async deliverPushMessage(page: Page, news: PushedNews): Promise<void> {
    const session = await page.context().newCDPSession(page);
    const registrationId = new Promise<string>((resolve) => {
      session.on('ServiceWorker.workerRegistrationUpdated', ({ registrations: [known] }) => {
        if (known) resolve(known.registrationId);
      });
    });
    await session.send('ServiceWorker.enable');
    await session.send('ServiceWorker.deliverPushMessage', {
      origin: this.address,
      registrationId: await registrationId,
      data: JSON.stringify(news),
    });
  }

  /** The battery is dead: no page and no worker gets to finish anything. */
  async kill(): Promise<void> {
    const { process: running } = this;
    this.browser = undefined;
    this.process = undefined;
    if (!running?.pid) return;
    const exited = once(running, 'exit');
    process.kill(-running.pid, 'SIGKILL');
    await exited;
  }

  async discard(): Promise<void> {
    await this.kill();
    await this.disconnect();
    rmSync(this.storage, { recursive: true, force: true, maxRetries: 5 });
  }

  private async startBrowser(): Promise<Browser> {
    this.process = spawn(findChromium(), [...browserOptions, `--user-data-dir=${this.storage}`, 'about:blank'], {
      detached: true,
      env: { ...process.env, TZ: 'Asia/Jakarta' },
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    const output = this.process.stderr as NodeJS.ReadableStream;
    for await (const line of createInterface(output)) {
      const address = /^DevTools listening on (\S+)/.exec(line)?.[1];
      if (address) {
        output.resume();
        const browser = await chromium.connectOverCDP(address, { timeout: patience });
        browser.contexts()[0]?.setDefaultTimeout(patience);
        return browser;
      }
    }
    throw new Error('Chromium did not start');
  }
}
