import { carryError } from '../worker-protocol.ts';
import { call } from './call.ts';

/** A failure to note an error must not become the next error. */
const ignore = () => undefined;

export function noteShownError(error: unknown): void {
  call.noteShownError(carryError(error)).catch(ignore);
}

export function noteScreenError(error: unknown): void {
  call.noteScreenError(carryError(error)).catch(ignore);
}

/** Notes what nobody caught. The browser still writes it to its console. */
export function watchUncaughtErrors(): void {
  const note = (error: unknown) => call.noteUncaughtError(carryError(error)).catch(ignore);
  window.addEventListener('error', (event) => note(event.error ?? event.message));
  window.addEventListener('unhandledrejection', (event) => note(event.reason));
}
