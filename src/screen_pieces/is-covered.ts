/** Whether a dialog or sheet lies over the element: what scanners read meanwhile isn't meant for its screen. */
export const isCovered = (element: Element | null): boolean => element?.closest('[aria-hidden="true"]') != null;
