import { expect, test, vi } from 'vitest';
import { locateDevice } from './geolocation.ts';

test.each([
  ['the user closed the question', 1, 'prompt', 'denied'],
  ['the user forbade it', 1, 'denied', 'deniedForever'],
  ['nothing tells the phone its place', 2, 'granted', 'serviceOff'],
  ['no signal came in time', 3, 'granted', 'timeout'],
])('no position because %s', async (_, code, state, problem) => {
  vi.stubGlobal('navigator', {
    geolocation: { getCurrentPosition: (_found: unknown, failed: (error: object) => void) => failed({ code }) },
    permissions: { query: async () => ({ state }) },
  });
  expect(await locateDevice(20)).toBe(problem);
});

test('a browser that knows no places fails without an exception', async () => {
  vi.stubGlobal('navigator', {});
  expect(await locateDevice(20)).toBe('failed');
});
