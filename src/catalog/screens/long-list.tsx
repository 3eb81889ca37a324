import Box from '@mui/material/Box';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useRef } from 'react';

interface LongListProps<Row> {
  rows: readonly Row[];
  idOf: (row: Row) => string;
  children: (row: Row) => ReactNode;
}

/** Scrolls through any number of rows in the height that is left, and draws only those in sight. */
export function LongList<Row>({ rows, idOf, children }: LongListProps<Row>) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => idOf(rows[index] as Row),
    estimateSize: () => 72,
    overscan: 8,
  });
  return (
    <Box ref={scroller} sx={{ flexGrow: 1, minHeight: 0, overflowY: 'auto' }}>
      <Box sx={{ position: 'relative' }} style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, key, start }) => (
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
