import { QueryObserver } from '@tanstack/react-query';
import { afterEach, expect, test, vi } from 'vitest';
import { readAgain, readings } from './use-read.ts';

afterEach(() => readings.clear());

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

test('the server is asked once, though its answer is noted in the store', async () => {
  const ask = vi.fn(async () => {
    void readAgain(['settings']);
    await new Promise((done) => setTimeout(done));
    return 'Siap';
  });
  const screen = new QueryObserver(readings, { queryKey: ['whatsapp'], queryFn: ask, staleTime: 'static' });
  const close = screen.subscribe(() => undefined);
  await vi.waitFor(() => expect(screen.getCurrentResult().data).toBe('Siap'));
  close();
  expect(ask).toHaveBeenCalledTimes(1);
});

test('only what may have changed is read again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const reads: string[] = [];
  const open = (name: string, restsOn: string[] | null) => {
    const queryFn = async () => {
      reads.push(name);
      if (name === 'refused') throw new Error('Tidak ditemukan');
      return { answer: name, restsOn };
    };
    return new QueryObserver(readings, { queryKey: [name], queryFn }).subscribe(() => undefined);
  };
  const close = [open('sales', ['sales']), open('goods', ['items']), open('files', null), open('refused', [])];
  const readAfter = async (change: () => Promise<void>) => {
    await vi.waitFor(() => expect(readings.isFetching()).toBe(0));
    reads.length = 0;
    await change();
    return reads.toSorted();
  };
  expect(await readAfter(() => readAgain(['sales', 'payments']))).toEqual(['files', 'refused', 'sales']);
  expect(await readAfter(() => readAgain())).toEqual(['files', 'goods', 'refused', 'sales']);
  // By then the clock may have changed an answer.
  vi.setSystemTime(Date.now() + 60_000);
  expect(await readAfter(() => readAgain(['payments']))).toEqual(['files', 'goods', 'refused', 'sales']);
  for (const leave of close) leave();
});
