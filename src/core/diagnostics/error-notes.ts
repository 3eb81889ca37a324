import type { AppServices } from '../services.ts';
import { type CarriedError, restoreError } from '../worker-protocol.ts';

/** An error that a screen has shown to the user. */
export function noteShownError({ errorLog }: AppServices, error: CarriedError): void {
  errorLog.recordHandled(restoreError(error), error.stack ?? null);
}

/** An error that kept a screen from being drawn. */
export function noteScreenError({ errorLog }: AppServices, error: CarriedError): void {
  errorLog.record(restoreError(error), error.stack ?? null, 'screen');
}

/** An error on the screen thread that nobody caught. */
export function noteUncaughtError({ errorLog }: AppServices, error: CarriedError): void {
  errorLog.record(restoreError(error), error.stack ?? null, 'runtime');
}
