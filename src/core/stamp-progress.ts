/** How far a card is on which visits earn stamps until one is free. */
export interface StampProgress {
  stamps: number;
  /** How many a free visit takes; 0 where there is no such card. */
  needed: number;
  full: boolean;
}

interface StampedVisit {
  /** It earned a stamp. */
  counted: boolean;
  /** It was paid with a full card, which began anew. */
  free: boolean;
}

/** The visits come in the order in which they ended. */
export function stampProgress(visits: readonly StampedVisit[], needed: number): StampProgress {
  if (needed < 1) return { stamps: 0, needed: 0, full: false };
  const since = visits.slice(visits.findLastIndex(({ free }) => free) + 1);
  const count = since.filter(({ counted }) => counted).length;
  return { stamps: Math.min(count, needed), needed, full: count >= needed };
}

/** "cap 3/10" */
export const washCardProgressText = ({ stamps, needed }: StampProgress): string =>
  needed < 1 ? '' : `cap ${stamps}/${needed}`;
