import type { ScreenErrorFate } from '../core/diagnostics/error-notes.ts';
import { carryError } from '../core/worker-protocol.ts';
import { call } from './call.ts';

/** Tells the device's error log. A failure to do so must not become the next error. */
export function reportError(fate: ScreenErrorFate, error: unknown): void {
  call.app.noteScreenError(fate, carryError(error)).catch(() => undefined);
}

/** Notes what nobody caught. The browser still writes it to its console. */
export function watchUncaughtErrors(): void {
  window.addEventListener('error', (event) => reportError('runtime', event.error ?? event.message));
  window.addEventListener('unhandledrejection', (event) => reportError('runtime', event.reason));
}
