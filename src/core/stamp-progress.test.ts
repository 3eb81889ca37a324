import { expect, test } from 'vitest';
import { stampProgress } from './stamp-progress.ts';

test.each<[visits: string, needed: number, stamps: number, full: boolean]>([
  ['', 5, 0, false],
  ['ssss', 5, 4, false],
  ['sssss', 5, 5, true],
  ['ssssss', 5, 5, true],
  ['ssssssf', 5, 0, false],
  ['sssssfs-s', 5, 2, false],
  ['sss', 0, 0, false],
])('visits %s on a card of %i give %i stamps', (visits, needed, stamps, full) => {
  const progress = stampProgress(
    Array.from(visits, (visit) => ({ counted: visit !== '-', free: visit === 'f' })),
    needed,
  );
  expect(progress).toEqual({ stamps, needed, full });
});
