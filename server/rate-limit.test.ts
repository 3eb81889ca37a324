import { expect, test, vi } from 'vitest';
import { RateLimit } from './rate-limit.ts';

test('who has asked too often is heard again after a while, also when the clock was put right meanwhile', async () => {
  const limit = new RateLimit(1, 0.02);
  limit.count('phone');
  expect(() => limit.count('phone')).toThrow('Terlalu banyak permintaan');
  vi.setSystemTime(Date.now() - 86_400_000);
  await expect.poll(() => limit.count('phone')).toBeUndefined();
});
