import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';

/** The two threads for which a user waits: that of the screen, and the worker with the store. Linux tells their times. */
export class AppThreads {
  private constructor(private readonly folders: readonly string[]) {}

  /** Those of the only page with the app. */
  static async of(page: Page): Promise<AppThreads> {
    const browser = await browserSession(page);
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    await browser.detach();
    for (const { id, type } of processInfo) {
      if (type !== 'renderer') continue;
      const folder = `/proc/${id}/task`;
      const worker = readdirSync(folder).find((thread) =>
        readFileSync(`${folder}/${thread}/comm`, 'utf8').startsWith('DedicatedWorker'),
      );
      if (worker) return new AppThreads([`${folder}/${id}`, `${folder}/${worker}`]);
    }
    throw new Error('no page with a worker is open');
  }

  /** What they have worked since they began, in milliseconds of processor time. */
  time(): number {
    const nanoseconds = this.folders.map((folder) => Number.parseInt(readFileSync(`${folder}/schedstat`, 'utf8'), 10));
    return nanoseconds.reduce((sum, time) => sum + time, 0) / 1e6;
  }

  /** Until nothing of an earlier step is left to do. */
  async rest(): Promise<void> {
    let before = this.time();
    for (let quietTimes = 0; quietTimes < 3; ) {
      await pause(150);
      const now = this.time();
      quietTimes = now - before < 3 ? quietTimes + 1 : 0;
      before = now;
    }
  }
}

async function browserSession(page: Page): Promise<CDPSession> {
  const browser = page.context().browser();
  if (!browser) throw new Error('the browser was closed');
  return browser.newBrowserCDPSession();
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** The event's own time of the processor, in microseconds. */
  tdur?: number;
  args: { name?: string };
}

/** For how long the store's worker answered nobody else during some work, in milliseconds of processor time. */
export async function longestTask(page: Page, work: () => Promise<void>): Promise<number> {
  const browser = await browserSession(page);
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
  const workers: TraceEvent[] = [];
  const longest = new Map<string, number>();
  browser.on('Tracing.dataCollected', ({ value }) => {
    for (const event of value as unknown as TraceEvent[]) {
      if (event.name === 'thread_name' && event.args.name?.startsWith('DedicatedWorker')) workers.push(event);
      if (event.name !== 'RunTask') continue;
      longest.set(threadOf(event), Math.max(longest.get(threadOf(event)) ?? 0, event.tdur ?? 0));
    }
  });
  const includedCategories = ['disabled-by-default-devtools.timeline'];
  await browser.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: { includedCategories, excludedCategories: ['*'] },
  });
  await work();
  const isWhole = new Promise((resolve) => browser.once('Tracing.tracingComplete', resolve));
  await browser.send('Tracing.end');
  await isWhole;
  await browser.detach();
  // It began before the one that it starts for a backup.
  const [store] = workers.sort((a, b) => a.tid - b.tid);
  if (!store) throw new Error('the browser told nothing about the worker');
  return (longest.get(threadOf(store)) ?? 0) / 1000;
}
