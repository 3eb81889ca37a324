import { keepDrawerCheckpoints } from '../cash/drawer-checkpoints.ts';
import { cleanOldPhotos } from '../core/photos/photo-store.ts';
import type { AppServices } from '../core/services.ts';
import { runPaymentProofWorker } from '../sales/payment-proofs/proof-worker.ts';

export interface Job {
  everySeconds: number;
  run: (services: AppServices) => void | Promise<void>;
}

/** What the app does by itself, from its start on. A run that fails is noted, and the next one comes in its time. */
export const jobs: readonly Job[] = [
  { everySeconds: 60, run: ({ errorLog }) => errorLog.persistErrorLog() },
  { everySeconds: 10 * 60, run: ({ database }) => keepDrawerCheckpoints(database) },
  { everySeconds: 10 * 60, run: runPaymentProofWorker },
  { everySeconds: 24 * 60 * 60, run: ({ photoFiles }) => cleanOldPhotos(photoFiles) },
];
