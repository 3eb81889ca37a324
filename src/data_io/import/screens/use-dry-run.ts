import { useEffect, useState } from 'react';
import type { Progress } from '../../../core/long-work.ts';
import { call, startLongWork } from '../../../screen_pieces/call.ts';
import type { DryRun } from '../import-run.ts';
import type { ImportBatch } from '../prepare-import.ts';

interface DryRunState {
  dryRun: DryRun | null;
  error: unknown;
  progress: Progress | null;
}

/** Has every row checked as soon as the screen opens. Who leaves before it is done doesn't need the rest. */
export function useDryRun(batch: ImportBatch): DryRunState {
  const [outcome, setOutcome] = useState<Omit<DryRunState, 'progress'>>({ dryRun: null, error: null });
  const [progress, setProgress] = useState<Progress | null>(null);
  const isDone = outcome.dryRun !== null || outcome.error !== null;
  useEffect(() => {
    if (isDone) return;
    let isWanted = true;
    const finish = (result: Omit<DryRunState, 'progress'>) => {
      if (isWanted) setOutcome(result);
      isWanted = false;
    };
    const work = startLongWork(call.dataIo.checkImport, [batch], setProgress);
    work.result.then(
      (dryRun) => finish({ dryRun, error: null }),
      (error) => finish({ dryRun: null, error }),
    );
    return () => {
      if (isWanted) work.cancel();
      isWanted = false;
    };
  }, [batch, isDone]);
  return { ...outcome, progress };
}
