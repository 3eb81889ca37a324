import { useState } from 'react';

/** More than stand on a tablet, also as tiles. Nobody waits for rows that few ever scroll to. */
const usualFirstPage = 40;

/** What `LongList` needs to know of the search that its rows come from. */
export interface LongSearch {
  /** Counts the searches: another one is read from its top. */
  round: number;
  /** The last of so many rows came in sight. */
  readMore: (shown: number) => void;
}

/** What a long list is searched for, and how much of it has been read so far: less at first where each row takes long. */
export function useLongSearch<Filter extends object>(initial: Filter, firstPage = usualFirstPage) {
  const [{ filter, limit, round }, setSearch] = useState({ filter: initial, limit: firstPage, round: 0 });
  /** Begins anew with other wishes. */
  const change = (part: Partial<Filter> | ((now: Filter) => Partial<Filter>)) =>
    setSearch((now) => ({
      filter: { ...now.filter, ...(typeof part === 'function' ? part(now.filter) : part) },
      limit: firstPage,
      round: now.round + 1,
    }));
  // Each answer has all rows from the first one on. Twice as many each time keeps a long way down short.
  const readMore = (shown: number) => setSearch((now) => (shown >= now.limit ? { ...now, limit: 2 * now.limit } : now));
  return { wanted: { ...filter, limit }, change, readMore, round };
}
