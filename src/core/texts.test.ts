import { expect, test } from 'vitest';
import { namesIn } from './texts.ts';

test.each([
  ['ganti oli dan busi', ['ganti oli', 'busi']],
  ['Busi,oli 2, Filter & aki', ['Busi', 'oli 2', 'Filter', 'aki']],
  ['Oli 10W-40 / + filter', ['Oli 10W-40 /', 'filter']],
  ['Oli 1,5 liter', ['Oli 1,5 liter']],
  ['Bandul, ', ['Bandul']],
])('"%s" names %j', (text, names) => {
  expect(namesIn(text)).toEqual(names);
});
