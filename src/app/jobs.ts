import type { AppServices } from '../core/services.ts';

interface Job {
  everySeconds: number;
  run: (services: AppServices) => void;
}

/** What the app does by itself while it is open. Each job sees to its own failures. */
export const jobs: readonly Job[] = [{ everySeconds: 60, run: ({ errorLog }) => errorLog.save() }];
