import { useState } from 'react';

const pageSize = 100;

type Wanted<Filter> = Filter & { limit: number };

/** What a long list is searched for, and how much of it has been read so far. */
export function useLongSearch<Filter extends object>(initial: Filter) {
  const [wanted, setWanted] = useState<Wanted<Filter>>({ ...initial, limit: pageSize });
  /** Begins anew with other wishes. */
  const change = (part: Partial<Filter> | ((now: Filter) => Partial<Filter>)) =>
    setWanted((now) => ({ ...now, limit: pageSize, ...(typeof part === 'function' ? part(now) : part) }));
  /** The end of what is shown came in sight. */
  const readMore = (shown: number) =>
    setWanted((now) => (shown === now.limit ? { ...now, limit: now.limit + pageSize } : now));
  return { wanted, change, readMore };
}
