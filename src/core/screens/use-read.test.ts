import { afterEach, expect, test, vi } from 'vitest';
import { readings } from './use-read.ts';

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
