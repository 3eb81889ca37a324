import type { Job } from './jobs.ts';

type Turn = 'return' | 'leave';

/** Whether somebody looks at the app. */
export class AppView {
  private readonly waiting: Record<Turn, (() => void)[]> = { return: [], leave: [] };

  constructor(private isInView = true) {}

  setInView(isInView: boolean): void {
    this.isInView = isInView;
    for (const goOn of this.waiting[isInView ? 'return' : 'leave'].splice(0)) goOn();
  }

  /** Resolves at once while the app is in view. */
  async inView(): Promise<void> {
    if (!this.isInView) await this.next('return');
  }

  next(turn: Turn): Promise<Turn> {
    return new Promise((resolve) => this.waiting[turn].push(() => resolve(turn)));
  }
}

/** Runs a job in its time, again and again, never beside itself. */
export async function keepRunning(job: Job, view: AppView, run: (job: Job) => Promise<void>): Promise<void> {
  const { afterSeconds = 0, everySeconds, onReturn = false, onLeave = false, onlyInView = false } = job;
  await seconds(afterSeconds);
  let occasion: Turn | undefined;
  for (;;) {
    if (onlyInView && occasion !== 'leave') await view.inView();
    // Who leaves during a run may have done something that it no longer saw.
    const leaving = onLeave ? [view.next('leave')] : [];
    await run(job);
    const occasions = [
      ...leaving,
      ...(everySeconds === undefined ? [] : [seconds(everySeconds)]),
      ...(onReturn ? [view.next('return')] : []),
    ];
    if (occasions.length === 0) return;
    occasion = await Promise.race(occasions);
  }
}

const seconds = (count: number): Promise<undefined> => new Promise((resolve) => setTimeout(resolve, count * 1000));
