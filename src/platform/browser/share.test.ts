/*
 * Takes shareFile through its three outcomes with a faked navigator and document, and checks that
 * only a saved file clicks a link.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { shareFile } from './share.ts';

// Keeps the 60-second timer that a saved file starts from running for real.
beforeEach(() => void vi.useFakeTimers());

/**
 * Gives a function, so that the promise is rejected only once share is called.
 */
const refusal = (name: string) => () => Promise.reject(new DOMException('', name));

test.each([
  ['goes to another app', true, () => Promise.resolve(), 'shared'],
  ['goes to none when the user turns back', true, refusal('AbortError'), 'dismissed'],
  ['is saved when the tap lies too long back', true, refusal('NotAllowedError'), 'saved'],
  ['is saved when its kind may not be shared', false, () => Promise.resolve(), 'saved'],
])('a file %s', async (_, canShare, share, outcome) => {
  const link = { href: '', download: '', click: vi.fn() };
  vi.stubGlobal('navigator', { canShare: () => canShare, share });
  vi.stubGlobal('document', { createElement: () => link });
  expect(await shareFile({ subject: 'Uang laci', name: 'uang-laci.csv', content: [] })).toBe(outcome);
  expect(link.click).toHaveBeenCalledTimes(outcome === 'saved' ? 1 : 0);
});
