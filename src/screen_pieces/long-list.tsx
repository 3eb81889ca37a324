import List from '@mui/material/List';
import { useVirtualizer } from '@tanstack/react-virtual';
import { CenteredNotice } from 'kovani_mobile_ui';
import {
  memo,
  type ReactNode,
  useDeferredValue,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from 'react';
import type { LongSearch } from './use-long-search.ts';

interface LongListProps<Row> {
  /** Undefined until they have been read. */
  rows: readonly Row[] | undefined;
  idOf: (row: Row) => string;
  /** Says that there are none, and what to do about it. */
  empty?: ReactNode;
  /** What the rows were searched with: more of them are read as their end comes in sight. */
  search?: LongSearch;
  /** How many rows the search gave, where the list shows them in another way. */
  found?: number;
  /** They are cards or tiles, each on its own ground. */
  cards?: boolean;
  /** About how high a row is, in pixels, where it isn't a line or two: no more of them are drawn than needed. */
  rowHeight?: number;
  children: (row: Row) => ReactNode;
}

/** Stands in whatever scrolls, below anything else there, and draws only the rows in sight. */
export function LongList<Row>({ rows, empty, ...list }: LongListProps<Row>) {
  /** Counts what is typed and tapped in the rows. */
  const [touches, noteTouch] = useReducer((count: number) => count + 1, 0);
  const notice = empty && <CenteredNotice>{empty}</CenteredNotice>;
  const drawn = rows && (rows.length === 0 ? notice : <RowsInSight rows={rows} onTouch={noteTouch} {...list} />);
  // A letter that is typed above the list doesn't wait until all rows are drawn again. What is typed in a row does: a field
  // that isn't drawn at once gets its former text back, and the next letter is added to that.
  const held = useDeferredValue(drawn);
  return useDeferredValue(touches) === touches ? held : drawn;
}

interface RowsInSightProps<Row> extends Omit<LongListProps<Row>, 'rows' | 'empty'> {
  rows: readonly Row[];
  onTouch: () => void;
}

function RowsInSight<Row>(props: RowsInSightProps<Row>) {
  const { rows, onTouch, idOf, search, found = rows.length, cards = false, rowHeight = 72, children } = props;
  const place = useRef<HTMLUListElement>(null);
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  /** Where the rows begin in what scrolls. */
  const [top, setTop] = useState(0);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    getItemKey: (index) => idOf(rows[index] as Row),
    estimateSize: () => rowHeight,
    scrollMargin: top,
    overscan: Math.ceil(600 / rowHeight),
  });

  // After each drawing, for what stands above the rows may have grown.
  useLayoutEffect(() => {
    const area = scrollAreaAround(place.current as HTMLElement);
    setScroller(area);
    setTop(Math.round(topOf(place.current as HTMLElement) - topOf(area) + area.scrollTop));
  });

  const round = search?.round;
  const lastRound = useRef(round);
  useEffect(() => {
    // A list that was only covered by another screen stays where it was.
    if (lastRound.current === round) return;
    lastRound.current = round;
    if (scroller && scroller.scrollTop > top) scroller.scrollTo({ top: 0 });
  }, [round, scroller, top]);

  const visible = list.getVirtualItems();
  const isAtEnd = visible.at(-1)?.index === rows.length - 1;
  const reachEnd = useEffectEvent(() => search?.readMore(found));
  // biome-ignore lint/correctness/useExhaustiveDependencies: after more rows came, their end may be in sight as well
  useEffect(() => {
    if (isAtEnd) reachEnd();
  }, [isAtEnd, found]);

  return (
    <List
      ref={place}
      disablePadding
      onChangeCapture={onTouch}
      onClickCapture={({ target }) => {
        // Without a field in its row, such as on the till's tiles, a tap may be drawn later.
        if (!(target as Element).closest('li')?.querySelector('input')) return;
        // Once the row has heard of the tap: drawn before that, it might be gone. With `onClick`, screen readers would take
        // the list for a button.
        document.addEventListener('click', onTouch, { once: true });
      }}
      style={{ flexShrink: 0, height: list.getTotalSize() }}
      sx={cards ? { bgcolor: 'transparent', borderRadius: 0 } : undefined}
    >
      {visible.map(({ index, key, start }) => (
        <li
          key={key}
          ref={list.measureElement}
          data-index={index}
          aria-setsize={rows.length}
          aria-posinset={index + 1}
          style={{ position: 'absolute', top: 0, insetInline: 0, transform: `translateY(${start - top}px)` }}
        >
          <Content row={rows[index]} draw={children as (row: unknown) => ReactNode} />
        </li>
      ))}
    </List>
  );
}

/** The list is drawn several times until each row has found its place; what stands in a row only once. */
const Content = memo(({ row, draw }: { row: unknown; draw: (row: unknown) => ReactNode }) => draw(row));

const topOf = (element: Element): number => element.getBoundingClientRect().top;

function scrollAreaAround(element: HTMLElement): HTMLElement {
  const parent = element.parentElement;
  if (!parent) return element;
  return /auto|scroll/.test(getComputedStyle(parent).overflowY) ? parent : scrollAreaAround(parent);
}
