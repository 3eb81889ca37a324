import type { Job } from './jobs.ts';

type Turn = 'return' | 'leave';

/** Whether somebody looks at the app. */
export class AppView {
  /** Each job waits once: on a tablet that nobody leaves all day, its former rounds would pile up. */
  private readonly waiting: Record<Turn, Map<Job, () => void>> = { return: new Map(), leave: new Map() };

  constructor(private isInView = true) {}

  setInView(isInView: boolean): void {
    this.isInView = isInView;
    const waiting = this.waiting[isInView ? 'return' : 'leave'];
    for (const goOn of waiting.values()) goOn();
    waiting.clear();
  }

  /** Resolves at once while the app is in view. */
  async inView(job: Job): Promise<void> {
    if (!this.isInView) await this.next('return', job);
  }

  next(turn: Turn, job: Job): Promise<Turn> {
    return new Promise((resolve) => this.waiting[turn].set(job, () => resolve(turn)));
  }
}

/** Runs a job in its time, again and again, never beside itself. */
export async function keepRunning(job: Job, view: AppView, run: (job: Job) => Promise<void>): Promise<void> {
  const { afterSeconds = 1, everySeconds, onReturn = false, onLeave = false, onlyInView = false } = job;
  await seconds(afterSeconds);
  let occasion: Turn | undefined;
  for (;;) {
    if (onlyInView && occasion !== 'leave') await view.inView(job);
    // Who leaves during a run may have done something that it no longer saw.
    const leaving = onLeave ? [view.next('leave', job)] : [];
    await run(job);
    const occasions = [
      ...leaving,
      ...(everySeconds === undefined ? [] : [seconds(everySeconds)]),
      ...(onReturn ? [view.next('return', job)] : []),
    ];
    if (occasions.length === 0) return;
    occasion = await Promise.race(occasions);
  }
}

const seconds = (count: number): Promise<undefined> => new Promise((resolve) => setTimeout(resolve, count * 1000));
