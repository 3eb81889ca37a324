import Box from '@mui/material/Box';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';

interface LongListProps<Row> {
  rows: readonly Row[];
  idOf: (row: Row) => string;
  /** The last row came in sight: time to read more. */
  onEnd?: () => void;
  children: (row: Row) => ReactNode;
}

/** Fills the height that is left, and draws only the rows in sight. */
export function LongList<Row>({ rows, idOf, onEnd, children }: LongListProps<Row>) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => idOf(rows[index] as Row),
    estimateSize: () => 72,
    overscan: 8,
  });
  const visible = list.getVirtualItems();
  const isAtEnd = visible.at(-1)?.index === rows.length - 1;
  const reachEnd = useEffectEvent(() => onEnd?.());
  // biome-ignore lint/correctness/useExhaustiveDependencies: after more rows came, their end may be in sight as well
  useEffect(() => {
    if (isAtEnd) reachEnd();
  }, [isAtEnd, rows.length]);

  return (
    <Box ref={scroller} sx={{ flexGrow: 1, minHeight: 0, overflowY: 'auto' }}>
      <Box sx={{ position: 'relative' }} style={{ height: list.getTotalSize() }}>
        {visible.map(({ index, key, start }) => (
          <Box
            key={key}
            ref={list.measureElement}
            data-index={index}
            sx={{ position: 'absolute', top: 0, insetInline: 0 }}
            style={{ transform: `translateY(${start}px)` }}
          >
            {children(rows[index] as Row)}
          </Box>
        ))}
      </Box>
    </Box>
  );
}
