import { useIsInSight, useShownScreen } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent, useRef } from 'react';
import { invalidError } from '../core/errors.ts';
import { BarcodeKeys } from './barcode-keys.ts';
import { useFeedback } from './feedback.tsx';
import { isCovered } from './is-covered.ts';
import { scanSignal } from './scan-signal.ts';

interface ScanReader {
  /** Gives what to say about the code, if there is anything, or refuses it with an error. */
  read(code: string): string | null | Promise<string | null>;
  /** Called as a scan may begin to land in a field: gives what brings back how the screen was. */
  remember?(): (() => void) | undefined;
}

/** The screens in view that have a use for codes. */
const readers: ScanReader[] = [];

/** While the screen is in view, it gets what a scanner reads that types like a keyboard. */
export function useScanner({ read, remember }: ScanReader): void {
  const readNow = useEffectEvent(read);
  const rememberNow = useEffectEvent(() => remember?.());
  const isInSight = useIsInSight();
  useEffect(() => {
    if (!isInSight) return;
    const reader: ScanReader = { read: (code) => readNow(code), remember: () => rememberNow() };
    readers.push(reader);
    return () => void readers.splice(readers.indexOf(reader), 1);
  }, [isInSight]);
}

/** Takes back what was said of the last code, if that was refused. */
let takeBackRefusal = (): void => undefined;

/** Says what became of a code. What is sold now mustn't seem refused because the code before it was. */
export function useCodeAnswer() {
  const { showMessage, showError } = useFeedback();
  return async (read: () => ReturnType<ScanReader['read']>): Promise<void> => {
    takeBackRefusal();
    try {
      const answer = await read();
      if (answer !== null) showMessage(answer, { seconds: 2 });
    } catch (error) {
      scanSignal.refused();
      takeBackRefusal();
      takeBackRefusal = showError(error);
    }
  };
}

/**
 * Stands once among the screens and tells scanners from people for all of them: a code never becomes money or a quantity,
 * nor presses what has the focus.
 */
export function ScannerKeys() {
  const answer = useCodeAnswer();
  const place = useRef<HTMLSpanElement>(null);
  const take = useEffectEvent((code: string) =>
    answer(() => {
      const reader = readers.at(-1);
      if (!reader) throw invalidError('Barcode tidak dipakai di sini.');
      if (isCovered(place.current))
        throw invalidError('Barcode belum dipakai. Tutup dulu jendela ini, lalu scan lagi.');
      return reader.read(code);
    }),
  );
  const screen = useShownScreen();
  // biome-ignore lint/correctness/useExhaustiveDependencies: on another screen nobody knows any more which code was refused
  useEffect(() => () => takeBackRefusal(), [screen]);
  useEffect(() => {
    const keys = new BarcodeKeys();
    let takeBack: (() => void) | null = null;
    const listen = (event: KeyboardEvent) => {
      if (event.repeat || event.ctrlKey || event.altKey || event.metaKey) return;
      const field = document.activeElement;
      const place = placeOf(field);
      const { taken, begins, code } = keys.press(event.key, event.timeStamp, place);
      if (code !== null && field?.matches(takesCodes)) putIn(field as HTMLInputElement, code, event);
      if (begins) takeBack = place === 'inField' ? remember(field as HTMLInputElement) : null;
      // Only the end of a code tells that it wasn't a person who typed into the field.
      if (!taken || (takeBack && event.key.length === 1)) return;
      event.preventDefault();
      event.stopPropagation();
      if (code === null) return;
      takeBack?.();
      void take(code);
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
  return <span ref={place} hidden />;
}

/** Fields in which a code takes the place of what stands there. */
const takesCodes = '[data-takes-codes="true"]';

/** What holds an amount, a day or a name would take a code for one. Texts may be meant to hold codes. */
function placeOf(element: Element | null): 'inText' | 'inField' | 'elsewhere' {
  if (!element?.matches('input:not([type="checkbox"], [type="radio"]), select, textarea')) return 'elsewhere';
  const holdsNoCode =
    'select, [type="tel"], [type^="date"], [type="time"], [inputmode="numeric"], [inputmode="decimal"], ' +
    '[autocapitalize="none"], [autocapitalize="words"], [data-takes-codes="false"]';
  return element.matches(holdsNoCode) && !element.matches(takesCodes) ? 'inField' : 'inText';
}

/** Only the end of a code tells that it was one: until then it was written behind what stood in the field. */
function putIn(field: HTMLInputElement, code: string, end: KeyboardEvent): void {
  write(field, code);
  if (end.key !== 'Tab' || field.enterKeyHint !== 'search') return;
  // Some scanners end their codes with it. A search has an answer only to Enter.
  end.preventDefault();
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  if (field.dispatchEvent(enter)) field.form?.requestSubmit();
}

/** Gives what brings back the field, and all that its screen makes of what is typed there. */
function remember(field: HTMLInputElement): () => void {
  const { value } = field;
  const restoreScreen = readers.at(-1)?.remember?.();
  return () => {
    write(field, value);
    restoreScreen?.();
  };
}

/** Writes past React, which then takes it for the work of a person. */
function write(field: HTMLInputElement, value: string): void {
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, value);
  field.dispatchEvent(new Event('change', { bubbles: true }));
}
