/*
 * Checks that `keyText` gives eight different values eight different keys, and two separate sets
 * with equal content the same one.
 */
import { expect, test } from 'vitest';
import { keyText } from './key-text.ts';

test('readings with other sets, maps or dates are other readings', () => {
  const keys = [new Set(), new Set(['a']), new Map(), new Map([['a', 1]]), new Map([['a', 2]]), new Date(1), {}, []];
  expect(new Set(keys.map((value) => keyText(['search', { value }])))).toHaveLength(keys.length);
  expect(keyText([new Set(['a'])])).toBe(keyText([new Set(['a'])]));
});
