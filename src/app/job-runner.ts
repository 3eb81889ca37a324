import type { Job } from './jobs.ts';

/** Whether somebody looks at the app. */
export class AppView {
  private waiting: (() => void)[] = [];

  constructor(private isInView = true) {}

  setInView(isInView: boolean): void {
    this.isInView = isInView;
    if (!isInView) return;
    const waiting = this.waiting;
    this.waiting = [];
    for (const goOn of waiting) goOn();
  }

  /** Resolves at once while the app is in view. */
  async inView(): Promise<void> {
    if (!this.isInView) await this.nextReturn();
  }

  nextReturn(): Promise<void> {
    return new Promise((resolve) => this.waiting.push(resolve));
  }
}

/** Runs a job in its time, again and again, never beside itself. */
export async function keepRunning(job: Job, view: AppView, run: (job: Job) => Promise<void>): Promise<void> {
  const { afterSeconds = 1, everySeconds, onReturn = false, onlyInView = false } = job;
  await seconds(afterSeconds);
  for (;;) {
    if (onlyInView) await view.inView();
    await run(job);
    const occasions = [
      ...(everySeconds === undefined ? [] : [seconds(everySeconds)]),
      ...(onReturn ? [view.nextReturn()] : []),
    ];
    if (occasions.length === 0) return;
    await Promise.race(occasions);
  }
}

const seconds = (count: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, count * 1000));
