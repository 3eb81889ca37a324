import { defineConfig } from 'vitest/config';

/** For what hangs, not for what is slow: other programs may have most of the machine. */
const patience = { wait: 3 * 60_000, test: 15 * 60_000 };

export default defineConfig({
  test: {
    env: { TZ: 'Asia/Jakarta' },
    testTimeout: patience.test,
    hookTimeout: patience.test,
    teardownTimeout: patience.wait,
    expect: { poll: { timeout: patience.wait } },
    projects: [
      {
        extends: true,
        test: {
          name: 'domain',
          include: ['{src,packages,server}/**/*.test.ts'],
          // Each test opens a store of its own. To load the app and SQLite anew for each file would take most of the time.
          isolate: false,
          setupFiles: 'src/testing/setup.ts',
        },
      },
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['tests/**/*.test.ts'],
          globalSetup: 'tests/support/chromium.ts',
        },
      },
    ],
  },
});
