import { type RefObject, useEffect, useRef } from 'react';
import { isCovered } from './is-covered.ts';

/** Longer than a second press of the key that opened what is seen now, in milliseconds. */
const doublePress = 400;

/** On a phone the keyboard comes over the screen, and its Enter is what people hide it with. */
export const hasKeyboardOnScreen = (): boolean => matchMedia('(pointer: coarse)').matches;

/** On a computer Enter presses the button that gets this, unless what has the focus has a use for the key itself. */
export function useEnterKey(): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    const shownAt = performance.now();
    const listen = (event: KeyboardEvent) => {
      const { key, target, timeStamp } = event;
      if (key !== 'Enter' || event.repeat || event.defaultPrevented || timeStamp - shownAt < doublePress) return;
      const focused = target as Element;
      if (focused.matches('a, button, textarea, [role="button"]') || isCovered(button.current)) return;
      if (focused.matches('input') && hasKeyboardOnScreen()) return;
      event.preventDefault();
      button.current?.click();
    };
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);
  return button;
}
