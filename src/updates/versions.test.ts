import { expect, test } from 'vitest';
import { compareVersions, versionCodeOf } from './versions.ts';

test.each([
  ['v1.10', '1.9.9', 1],
  ['1.2', '1.2.0', 0],
  ['1.2.0-beta', '1.2.0', 0],
  ['1.2.0', '1.2.0.1', -1],
])('%s against %s gives %i', (one, other, result) => {
  expect(compareVersions(one, other)).toBe(result);
});

test('versions in the order of their releases have rising codes', () => {
  const versions = [
    '0.2.8',
    '0.2.9-beta.1',
    '0.2.9-beta.2',
    '0.2.9-beta.10',
    '0.2.9',
    '0.10.0',
    '1.0.0-beta.1',
    '1.0.0',
  ];
  const codes = versions.map(versionCodeOf);
  expect(codes.toSorted((one, other) => one - other)).toEqual(codes);
  expect(new Set(codes).size).toBe(codes.length);
});
