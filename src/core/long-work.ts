import { AppError } from './errors.ts';

/** How far a long piece of work has come, for the person who waits for it. */
export interface Progress {
  done: number;
  total: number;
  /** What is being done at the moment, such as "Menulis pelanggan". */
  text?: string;
}

/**
 * Work that would keep the till waiting. It yields after every short step, and sales and searches pass in between. No
 * transaction reaches over a `yield`: each step leaves the store in order, also when the work is given up there.
 */
export type LongWork<Result> = Steps<Result> | AsyncGenerator<Progress, Result, void>;

/** Long work that waits for nobody, so that it can be a part of other such work: `yield* shiftReport(...)`. */
export type Steps<Result> = Generator<Progress, Result, void>;

export interface LongWorkWatcher {
  tell?: (progress: Progress) => void;
  isCancelled?: () => boolean;
}

/** Long enough that the pauses cost little, short enough that nobody feels the work. */
const sliceMs = 12;

export const isLongWork = (value: unknown): value is LongWork<unknown> =>
  typeof value === 'object' && value !== null && 'next' in value && 'return' in value;

let tellNow: LongWorkWatcher['tell'];

/** Tells how far a step has come that can't be parted, such as a transaction with thousands of rows. */
export const tellWithinStep = (progress: Progress): void => tellNow?.(progress);

/** Gives what an operation or a job gave: at once, or when its steps are done. */
export async function finishWork(work: unknown, watcher: LongWorkWatcher = {}): Promise<unknown> {
  return isLongWork(work) ? doInSteps(work, watcher) : work;
}

async function doInSteps(work: LongWork<unknown>, { tell, isCancelled }: LongWorkWatcher): Promise<unknown> {
  // The first step is told at once: what follows may be a request that takes its time.
  let sliceEnd = 0;
  for (;;) {
    tellNow = tell;
    const next = work.next();
    tellNow = undefined;
    const step = await next;
    if (step.done) return step.value;
    if (performance.now() < sliceEnd) continue;
    tell?.(step.value);
    await new Promise((resolve) => setTimeout(resolve));
    if (isCancelled?.()) {
      // Its `finally` blocks clear away what was half done.
      await work.return(undefined);
      throw new AppError('CANCELLED', 'Dibatalkan');
    }
    sliceEnd = performance.now() + sliceMs;
  }
}
