/*
 * Runs a generator that blocks the thread in short steps, to check that timers get through between
 * them, that progress is told and that giving up still runs the `finally` block.
 */
import { expect, test } from 'vitest';
import { finishWork, type LongWork, type Progress } from './long-work.ts';

/**
 * Together 40 ms, well over one slice of 12 ms, so the work has to pause on its way.
 */
const steps = 20;

/** Each step keeps the thread busy for 2 ms. */
function* count(done: string[]): LongWork<string> {
  try {
    for (let step = 1; step <= steps; step++) {
      const end = performance.now() + 2;
      while (performance.now() < end);
      done.push('step');
      yield { done: step, total: steps };
    }
    return 'finished';
  } finally {
    done.push('cleared away');
  }
}

test('others get their turn while long work goes on, and hear how far it is', async () => {
  const done: string[] = [];
  const heard: Progress[] = [];
  const sale = new Promise<void>((resolve) => setTimeout(resolve)).then(() => done.push('sale'));
  expect(await finishWork(count(done), { tell: (progress) => heard.push(progress) })).toBe('finished');
  await sale;
  expect(done.indexOf('sale')).toBeLessThan(steps / 2);
  expect(heard.length).toBeGreaterThan(0);
});

test('work that is given up clears away what it began', async () => {
  const done: string[] = [];
  // Asked at the first pause, right after the first step.
  const work = finishWork(count(done), { isCancelled: () => true });
  await expect(work).rejects.toMatchObject({ code: 'CANCELLED' });
  expect(done.length).toBeLessThan(steps);
  expect(done.at(-1)).toBe('cleared away');
});

test('what is not long work is given as it is', async () => {
  // A promise has no `next`, so it is simply awaited; what it resolves to isn't examined again.
  expect(await finishWork(Promise.resolve({ next: 'Selasa' }))).toEqual({ next: 'Selasa' });
  expect(await finishWork(null)).toBeNull();
});
