import { useRef, useState } from 'react';
import type { Progress } from '../core/long-work.ts';
import { type Operation, startLongWork } from './call.ts';
import { type Action, useAction } from './use-action.ts';

export interface LongAction<Args extends unknown[], Result> extends Action<Args, Result> {
  /** Null while nothing runs, and until the first step is done. */
  progress: Progress | null;
  /** The work ends after its present step; `run` then gives null. */
  cancel: () => void;
}

/** Like `useAction`, for an operation that works in steps. */
export function useLongAction<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  successText?: string,
): LongAction<Args, Result> {
  const [progress, setProgress] = useState<Progress | null>(null);
  const cancel = useRef<() => void>(() => undefined);
  const { run, busy } = useAction(async (...args: Args) => {
    const work = startLongWork(operation, args, setProgress);
    cancel.current = work.cancel;
    try {
      return await work.result;
    } finally {
      setProgress(null);
    }
  }, successText);
  return { run, busy, progress, cancel: () => cancel.current() };
}
