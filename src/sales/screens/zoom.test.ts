import { expect, test } from 'vitest';
import { wholeContent, type Zoom, zoomed } from './zoom.ts';

const area = { width: 100, height: 200 };
const middle = { x: 50, y: 100 };
const twice: Zoom = { scale: 2, x: -50, y: -100 };

test.each<[string, Zoom, { x: number; y: number }, number, Zoom]>([
  ['larger about the middle', wholeContent, middle, 2, twice],
  ['moved', twice, { x: 60, y: 90 }, 1, { scale: 2, x: -40, y: -110 }],
  ['never beyond its edges', twice, { x: 500, y: -500 }, 1, { scale: 2, x: 0, y: -200 }],
  ['five times at most', twice, middle, 9, { scale: 5, x: -200, y: -400 }],
  ['never smaller than whole', twice, middle, 0.1, wholeContent],
])('%s', (_, zoom, to, factor, result) => {
  expect(zoomed(zoom, middle, to, factor, area)).toEqual(result);
});
