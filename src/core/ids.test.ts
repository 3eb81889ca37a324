/*
 * Checks both kinds of id: those that must sort by the moment they were made, under a faked clock,
 * and those that must come out alike wherever a name is hashed.
 */
import { expect, test, vi } from 'vitest';
import { uuidV5, uuidV7 } from './ids.ts';

test('ids sort in the order in which they were made, whatever the clock does', () => {
  vi.useFakeTimers();
  vi.setSystemTime('2126-01-05T09:00:00Z');
  const ids = Array.from({ length: 500 }, uuidV7);
  // The clock goes back, but the generator keeps its later millisecond and counts on.
  vi.setSystemTime('2125-12-31T09:00:00Z');
  ids.push(uuidV7(), uuidV7());
  vi.setSystemTime('2126-01-05T09:00:00.001Z');
  ids.push(uuidV7());

  expect(ids).toEqual([...new Set(ids)].sort());
  for (const id of ids) expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-7[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  // The first twelve hex digits are the time; only the first hyphen stands among them.
  const millisecond = Number.parseInt((ids.at(-1) as string).replace('-', '').slice(0, 12), 16);
  expect(new Date(millisecond).toISOString()).toBe('2126-01-05T09:00:00.001Z');
});

test('a name gives the same id on every device', () => {
  const dns = '6ba7b810-9dad-11d1-80b4-00c04fd430c8';
  expect(uuidV5(dns, 'www.example.com')).toBe('2ed6657d-e927-568b-95e1-2665a8aea6a2');
  expect(uuidV5(dns.replaceAll('-', '').toUpperCase(), 'www.example.com')).toBe('2ed6657d-e927-568b-95e1-2665a8aea6a2');
  // One digit too few, then a letter that isn't hexadecimal.
  for (const wrong of [dns.slice(1), dns.replace('6', 'g')]) {
    expect(() => uuidV5(wrong, 'x')).toThrow('uuidV5: invalid namespace');
  }
});
