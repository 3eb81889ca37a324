/*
 * Wraps its children in a scrolling box that follows one finger. A touch that begins at the very
 * top is measured as it moves, drives the ring's progress, and on release starts a refresh if it
 * went far enough. While that runs, the ring spins.
 */
import Box from '@mui/material/Box';
import CircularProgress from '@mui/material/CircularProgress';
import Paper from '@mui/material/Paper';
import { useQueryClient } from '@tanstack/react-query';
import { type CSSProperties, type ReactNode, type TouchEvent, useRef, useState } from 'react';

const pullNeeded = 80;

interface RefreshableScrollProps {
  /** Gets what isn't on this device yet. */
  onRefresh?: () => Promise<unknown>;
  style?: CSSProperties;
  children: ReactNode;
}

/**
 * A scrolling area that reads everything anew when it is pulled down. Changes in the store show by themselves; what
 * only time changes, such as an order that is late by now, doesn't.
 */
export function RefreshableScroll({ onRefresh, style, children }: RefreshableScrollProps) {
  const client = useQueryClient();
  // Where the finger went down, or null when this touch can't become a pull. Nothing drawn depends
  // on it, so it needs no state.
  const startedAt = useRef<number | null>(null);
  const [pulled, setPulled] = useState(0);
  const [isReading, setIsReading] = useState(false);

  const start = (event: TouchEvent<HTMLElement>) => {
    // A touch that begins further down is ordinary scrolling, even if it reaches the top later.
    startedAt.current = event.currentTarget.scrollTop === 0 ? (event.touches[0]?.clientY ?? null) : null;
  };
  const pull = (event: TouchEvent<HTMLElement>) => {
    if (startedAt.current === null) return;
    const distance = (event.touches[0]?.clientY ?? 0) - startedAt.current;
    // Moving up, or content that has scrolled, counts as no pull.
    setPulled(event.currentTarget.scrollTop > 0 ? 0 : Math.max(0, distance));
  };
  const release = async () => {
    startedAt.current = null;
    setPulled(0);
    // `pulled` is still the value of the last drawing, in spite of the reset above. From 200 to
    // 260 is 60: the ring shows 75% and nothing is read. From 200 to 290 is 90, which is enough.
    if (pulled < pullNeeded || isReading) return;
    setIsReading(true);
    await onRefresh?.();
    // Comes after `onRefresh`, so that the queries read what it has just brought.
    await client.invalidateQueries();
    setIsReading(false);
  };

  return (
    <Box style={style} sx={{ position: 'relative', height: '100%', minHeight: 0 }}>
      <Box
        onTouchStart={start}
        onTouchMove={pull}
        onTouchEnd={release}
        onTouchCancel={release}
        sx={{ height: '100%', overflowY: 'auto', overscrollBehaviorY: 'contain' }}
      >
        {children}
      </Box>
      {(isReading || pulled > 0) && (
        <Paper
          elevation={3}
          sx={{
            position: 'absolute',
            top: 40,
            zIndex: 2,
            left: 'calc(50% - 20px)',
            display: 'flex',
            p: 0.75,
            borderRadius: '50%',
          }}
        >
          <CircularProgress
            aria-label="Memuat ulang"
            size={28}
            variant={isReading ? 'indeterminate' : 'determinate'}
            value={Math.min(100, (pulled / pullNeeded) * 100)}
          />
        </Paper>
      )}
    </Box>
  );
}
