import { useEffect, useEffectEvent } from 'react';
import { BarcodeKeys } from '../barcode-keys.ts';

/** Calls back for each scan of a scanner that types like a keyboard, unless a text field is there to take it. */
export function useBarcodeKeys(onScan: (code: string) => void): void {
  const report = useEffectEvent(onScan);
  useEffect(() => {
    const keys = new BarcodeKeys();
    const listen = (event: KeyboardEvent) => {
      if (event.repeat || event.ctrlKey || event.altKey || event.metaKey || isTextField(document.activeElement)) return;
      const { taken, code } = keys.press(event.key, event.timeStamp);
      if (!taken) return;
      event.preventDefault();
      event.stopPropagation();
      if (code !== null) report(code);
    };
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
}

const isTextField = (element: Element | null): boolean =>
  element?.matches('textarea, input:not([type="checkbox"], [type="radio"])') ?? false;
