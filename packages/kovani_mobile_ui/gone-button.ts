import { useEffect, useState } from 'react';

/** Longer than the time between the two taps of a double tap, and too short to be noticed, in milliseconds. */
export const doubleTap = 400;

interface Place {
  left: number;
  top: number;
  width: number;
  height: number;
}

const nowhere: Place = { left: 0, top: 0, width: 0, height: 0 };

/**
 * Gives the place of the button that was tapped last when it goes, mostly with its own row: the next row's button lies there
 * then. What a finger did there by that time or within a double tap counts for nothing, however late a slow phone gets round
 * to it.
 */
export function useGoneButton(): Place | null {
  const [gonePlace, setGonePlace] = useState<Place | null>(null);
  useEffect(() => {
    let tapped: Element | null = null;
    let place = nowhere;
    let gone = { place, at: Number.NEGATIVE_INFINITY };

    const look = () => {
      if (!tapped || tapped.getClientRects().length > 0) return;
      tapped = null;
      gone = { place, at: performance.now() };
      setGonePlace(place);
    };
    // It also tells of what is taken out of the page, or hidden.
    const sizes = new ResizeObserver(look);
    const tap = (event: MouseEvent) => {
      // Keys and screen readers press what they name, wherever that lies.
      if (event.detail === 0) return;
      // A second tap may come before the page is drawn without the button.
      look();
      if (event.timeStamp < gone.at + doubleTap && isWithin(gone.place, event)) {
        event.preventDefault();
        event.stopPropagation();
        return;
      }
      sizes.disconnect();
      tapped = (event.target as Element).closest('button, label, [role="button"]');
      if (!tapped) return;
      place = placeOf(tapped);
      sizes.observe(tapped);
    };
    // What is scrolled out of a long list is taken out of the page, too.
    const scroll = ({ target }: Event) => {
      if (tapped && (target as Node).contains(tapped)) place = placeOf(tapped);
    };
    window.addEventListener('click', tap, { capture: true });
    window.addEventListener('scroll', scroll, { capture: true, passive: true });
    return () => {
      sizes.disconnect();
      window.removeEventListener('click', tap, { capture: true });
      window.removeEventListener('scroll', scroll, { capture: true });
    };
  }, []);
  return gonePlace;
}

function placeOf(element: Element): Place {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { left, top, width, height };
}

const isWithin = ({ left, top, width, height }: Place, { clientX, clientY }: MouseEvent): boolean =>
  clientX >= left && clientX <= left + width && clientY >= top && clientY <= top + height;
