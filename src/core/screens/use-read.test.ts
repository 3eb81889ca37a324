import { QueryObserver } from '@tanstack/react-query';
import { afterEach, expect, test, vi } from 'vitest';
import { readAgain, readings } from './use-read.ts';

afterEach(() => {
  readings.clear();
  vi.useRealTimers();
});

test('what was read yesterday is read again today', async () => {
  vi.setSystemTime('2026-01-05T20:00:00+07:00');
  const read = vi.fn(async () => 'Hari ini');
  const open = () => readings.fetchQuery({ queryKey: ['sales'], queryFn: read, gcTime: 60_000 });
  await open();
  vi.setSystemTime('2026-01-05T23:59:59+07:00');
  await open();
  expect(read).toHaveBeenCalledTimes(1);
  vi.setSystemTime('2026-01-06T00:00:00+07:00');
  await open();
  expect(read).toHaveBeenCalledTimes(2);
});

test('a screen that still waits for its first answer shows what has changed meanwhile', async () => {
  let lines = 1;
  const read = async () => {
    const seen = lines;
    await new Promise((done) => setTimeout(done));
    return seen;
  };
  const screen = new QueryObserver(readings, { queryKey: ['order'], queryFn: read });
  const close = screen.subscribe(() => undefined);
  lines = 2;
  await readAgain();
  expect(screen.getCurrentResult().data).toBe(2);
  close();
});
