import { useClosed } from 'kovani_mobile_ui';
import { useReducer, useRef } from 'react';
import { AppError } from '../core/errors.ts';
import { useFeedback } from './feedback.tsx';

export interface Action<Args extends unknown[], Result> {
  /** Gives the result, or null when it failed; the user has then been told. */
  run: (...args: Args) => Promise<Result | null>;
  busy: boolean;
}

/** Something that a user sets off: it runs once at a time, and its failure is shown in the feedback bar. */
export function useAction<Args extends unknown[], Result>(
  work: (...args: Args) => Promise<Result>,
  successText?: string,
): Action<Args, Result> {
  const { showMessage, showError } = useFeedback();
  const closed = useClosed();
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const isRunning = useRef(false);
  const isBusyShown = useRef(false);
  const takeBackComplaint = useRef<(() => void) | null>(null);

  const setRunning = (running: boolean) => {
    isRunning.current = running;
    // Most screens only run it, and would be drawn for nothing.
    if (isBusyShown.current) draw();
  };

  const run = async (...args: Args): Promise<Result | null> => {
    if (isRunning.current) return null;
    setRunning(true);
    // Trying again answers it, and must not succeed under an old error.
    takeBackComplaint.current?.();
    try {
      const result = await work(...args);
      if (successText) showMessage(successText);
      return result;
    } catch (error) {
      // Who has cancelled it knows.
      if (error instanceof AppError && error.code === 'CANCELLED') return null;
      const takeBack = showError(error);
      takeBackComplaint.current = takeBack;
      // Nor must it lie over what the user goes on with.
      closed.addEventListener('abort', takeBack);
      return null;
    } finally {
      setRunning(false);
    }
  };
  return {
    run,
    get busy() {
      isBusyShown.current = true;
      return isRunning.current;
    },
  };
}
