import { encodeQrText } from '../qr-code.ts';

/** Light modules around a symbol, without which no camera finds it. */
const quietZone = 4;

/** A text for another device's camera. Dark on white whatever the theme: many readers know nothing else. */
export function QrPicture({ text, label }: { text: string; label: string }) {
  const symbol = encodeQrText(text) ?? [];
  const size = symbol.length + 2 * quietZone;
  const dark = symbol.flatMap((row, y) =>
    row.flatMap((isDark, x) => (isDark ? `M${x + quietZone} ${y + quietZone}h1v1h-1z` : [])),
  );
  return (
    <svg
      role="img"
      aria-label={label}
      viewBox={`0 0 ${size} ${size}`}
      shapeRendering="crispEdges"
      style={{ display: 'block', width: '100%', background: '#fff', borderRadius: 12 }}
    >
      <path d={dark.join('')} fill="#000" />
    </svg>
  );
}
