/*
 * Drives keepRunning on fake time, with runs that last one second, to pin down when jobs start,
 * repeat and wait for the view.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { AppView, keepRunning } from './job-runner.ts';
import type { Job } from './jobs.ts';

beforeEach(() => void vi.useFakeTimers());

const after = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

/** Starts a job that takes a second, and tells how often it has run. */
function start(job: Partial<Job>, view = new AppView()): () => number {
  let runs = 0;
  void keepRunning({ run: () => undefined, ...job }, view, async () => {
    runs += 1;
    await new Promise((resolve) => setTimeout(resolve, 1000));
  });
  return () => runs;
}

test('jobs begin when they should and come again', async () => {
  const once = start({ afterSeconds: 5 });
  const often = start({ everySeconds: 9 });
  await after(4);
  expect([once(), often()]).toEqual([0, 1]);
  // At 31 seconds: 9 seconds count from the end of a run, so it starts at 1, 11, 21 and 31.
  await after(27);
  expect([once(), often()]).toEqual([1, 4]);
});

test('jobs follow whether somebody looks at the app', async () => {
  const view = new AppView();
  const watchful = start({ everySeconds: 10, onlyInView: true }, view);
  const greeting = start({ everySeconds: 1000, onReturn: true }, view);
  const careful = start({ everySeconds: 10, onlyInView: true, onLeave: true }, view);
  await after(5);
  view.setInView(false);
  await after(100);
  // Leaving at second 5 starts the careful job again; the others wait, as 1000 seconds have not
  // passed.
  expect([watchful(), greeting(), careful()]).toEqual([1, 1, 2]);
  view.setInView(true);
  await after(1);
  expect([watchful(), greeting(), careful()]).toEqual([2, 2, 3]);
});
