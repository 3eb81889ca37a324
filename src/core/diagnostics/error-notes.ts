import type { AppServices } from '../services.ts';
import { type CarriedError, restoreError } from '../worker-protocol.ts';

/** What became of an error on the screen thread: the user read it, a screen broke, or nobody caught it. */
export type ScreenErrorFate = 'shown' | 'screen' | 'runtime';

export function noteScreenError({ errorLog }: AppServices, fate: ScreenErrorFate, carried: CarriedError): void {
  const error = restoreError(carried);
  const stack = carried.stack ?? null;
  if (fate === 'shown') errorLog.recordHandled(error, stack);
  else errorLog.recordError(error, stack, fate);
}
