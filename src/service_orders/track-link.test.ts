import { expect, test } from 'vitest';
import { newTrackCode } from './track-link.ts';

test('no link ends in a stroke, which some phones cut off', () => {
  const codes = Array.from({ length: 500 }, newTrackCode);
  expect(codes.filter((code) => !/^[\w-]{7}[A-Za-z0-9]$/.test(code))).toEqual([]);
});
