import { afterAll, afterEach, vi } from 'vitest';
import { closeStores } from './open-stores.ts';

// Vitest runs this again for each file of tests. All share a process: what one has set must not reach the next.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});
afterAll(closeStores);
