import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** For what hangs, not for what is slow: other programs may have most of the machine. */
const patience = { wait: 3 * 60_000, test: 15 * 60_000 };

/** Begun late, each of them would end alone. Vitest itself learns how long a file takes only by running it. */
const longest = ['src/sync/devices-agree.test.ts', 'tests/sell-and-put-right.test.ts'];

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => longest.some((file) => moduleId.endsWith(`/${file}`));
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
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
