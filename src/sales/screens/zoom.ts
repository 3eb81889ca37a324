export interface Point {
  x: number;
  y: number;
}

/** How the content lies in its area: its scale, and where its top left corner is. */
export interface Zoom extends Point {
  scale: number;
}

export const wholeContent: Zoom = { scale: 1, x: 0, y: 0 };

const mostZoom = 5;

/** What lay under one point comes under the other, made larger by the factor. The content never leaves its area. */
export function zoomed(
  zoom: Zoom,
  from: Point,
  to: Point,
  factor: number,
  area: { width: number; height: number },
): Zoom {
  const scale = Math.min(mostZoom, Math.max(1, zoom.scale * factor));
  const moved = (start: number, origin: number, target: number, size: number) =>
    Math.min(0, Math.max(size * (1 - scale), target - ((origin - start) * scale) / zoom.scale));
  return {
    scale,
    x: moved(zoom.x, from.x, to.x, area.width),
    y: moved(zoom.y, from.y, to.y, area.height),
  };
}
