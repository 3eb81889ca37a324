import { useEffect, useEffectEvent } from 'react';
import { BarcodeKeys } from '../barcode-keys.ts';

/**
 * Calls back for each scan of a scanner that types like a keyboard, unless a text field is there to take it. Fields for
 * amounts and for who approves take none: an article's code would be read as money.
 */
export function useBarcodeKeys(onScan: (code: string) => void): void {
  const report = useEffectEvent(onScan);
  useEffect(() => {
    const keys = new BarcodeKeys();
    let takeBack: (() => void) | null = null;
    const listen = (event: KeyboardEvent) => {
      const focused = document.activeElement;
      if (event.repeat || event.ctrlKey || event.altKey || event.metaKey || takesScans(focused)) return;
      const place = refusesScans(focused) ? 'inField' : 'elsewhere';
      const { taken, begins, code } = keys.press(event.key, event.timeStamp, place);
      if (!taken) return;
      if (begins) takeBack = refusesScans(focused) ? restorer(focused) : null;
      // Only the end of a code tells that it wasn't a person who typed.
      if (takeBack && code === null) return;
      event.preventDefault();
      event.stopPropagation();
      if (code === null) return;
      takeBack?.();
      report(code);
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
}

const refusesScans = (element: Element | null): element is HTMLInputElement =>
  element?.matches('input:is([inputmode="numeric"], [inputmode="decimal"], [autocapitalize="none"])') ?? false;

const takesScans = (element: Element | null): boolean =>
  !refusesScans(element) && (element?.matches('textarea, input:not([type="checkbox"], [type="radio"])') ?? false);

/** Remembers what stands in a field, and can write it there again as if somebody had typed it. */
function restorer(field: HTMLInputElement): () => void {
  const { value } = field;
  return () => {
    field.setRangeText(value, 0, field.value.length, 'end');
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  };
}
