import Box from '@mui/material/Box';
import { type PointerEvent, type ReactNode, useRef, useState, type WheelEvent } from 'react';
import { type Point, wholeContent, zoomed } from './zoom.ts';

/** Shows its content whole; two fingers or the mouse wheel make it larger, one finger then moves it. */
export function ZoomArea({ children }: { children: ReactNode }) {
  const [zoom, setZoom] = useState(wholeContent);
  const fingers = useRef(new Map<number, Point>());

  const follow = (event: PointerEvent) => {
    if (!fingers.current.has(event.pointerId)) return;
    const before = gestureOf(fingers.current);
    fingers.current.set(event.pointerId, pointIn(event));
    const after = gestureOf(fingers.current);
    const area = event.currentTarget.getBoundingClientRect();
    setZoom((current) => zoomed(current, before, after, after.spread / before.spread, area));
  };
  const turnWheel = (event: WheelEvent) => {
    const point = pointIn(event);
    const area = event.currentTarget.getBoundingClientRect();
    setZoom((current) => zoomed(current, point, point, 0.998 ** event.deltaY, area));
  };
  const release = (event: PointerEvent) => fingers.current.delete(event.pointerId);

  return (
    <Box
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        fingers.current.set(event.pointerId, pointIn(event));
      }}
      onPointerMove={follow}
      onPointerUp={release}
      onPointerCancel={release}
      onWheel={turnWheel}
      sx={{ height: 1, overflow: 'hidden', touchAction: 'none' }}
    >
      <Box
        sx={{ width: 1, height: 1, transformOrigin: '0 0' }}
        style={{ transform: `translate(${zoom.x}px, ${zoom.y}px) scale(${zoom.scale})` }}
      >
        {children}
      </Box>
    </Box>
  );
}

function pointIn({ clientX, clientY, currentTarget }: PointerEvent | WheelEvent): Point {
  const { left, top } = currentTarget.getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}

/** The middle of the fingers, and how far they are apart. */
function gestureOf(fingers: ReadonlyMap<number, Point>): Point & { spread: number } {
  const [first, second = first] = [...fingers.values()] as [Point, Point?];
  return {
    x: (first.x + second.x) / 2,
    y: (first.y + second.y) / 2,
    spread: Math.hypot(first.x - second.x, first.y - second.y) || 1,
  };
}
