/** Rows of modules, true for a dark one, without the quiet zone around them. */
export type QrMatrix = readonly (readonly boolean[])[];

/** Null where data will go. */
type Grid = (boolean | null)[][];

/** Each inverts the data modules for which it is true. */
export const masks: readonly ((row: number, column: number) => boolean)[] = [
  (row, column) => (row + column) % 2 === 0,
  (row) => row % 2 === 0,
  (_, column) => column % 3 === 0,
  (row, column) => (row + column) % 3 === 0,
  (row, column) => (Math.floor(row / 2) + Math.floor(column / 3)) % 2 === 0,
  (row, column) => ((row * column) % 2) + ((row * column) % 3) === 0,
  (row, column) => (((row * column) % 2) + ((row * column) % 3)) % 2 === 0,
  (row, column) => (((row + column) % 2) + ((row * column) % 3)) % 2 === 0,
];

/** Draws the codewords as a symbol of error correction level M. */
export function drawQrSymbol(version: number, codewords: readonly number[], mask: number): QrMatrix {
  const size = 4 * version + 17;
  const grid: Grid = Array.from({ length: size }, () => new Array(size).fill(null));
  drawFinders(grid);
  drawAlignment(grid, version);
  drawTiming(grid);
  drawFormat(grid, mask);
  if (version >= 7) drawVersion(grid, version);
  return withData(grid, codewords, masks[mask] as (typeof masks)[number]);
}

const moduleAt = (grid: Grid, row: number, column: number): boolean | null | undefined => grid[row]?.[column];

function setModule(grid: Grid, row: number, column: number, dark: boolean): void {
  (grid[row] as Grid[number])[column] = dark;
}

/** The three big corner marks, with the light line that keeps them apart from the data. */
function drawFinders(grid: Grid): void {
  const far = grid.length - 4;
  drawSquares(grid, 3, 3, 4, [2, 4]);
  drawSquares(grid, 3, far, 4, [2, 4]);
  drawSquares(grid, far, 3, 4, [2, 4]);
}

/** Small marks wherever their rows and columns cross, except on the big ones. */
function drawAlignment(grid: Grid, version: number): void {
  if (version === 1) return;
  const last = grid.length - 7;
  const positions = version < 7 ? [6, last] : [6, (6 + last) / 2, last];
  for (const row of positions) {
    for (const column of positions) {
      if (moduleAt(grid, row, column) === null) drawSquares(grid, row, column, 2, [1]);
    }
  }
}

/** Squares around one centre, dark except at the given distances from it; what lies outside the symbol is cut off. */
function drawSquares(grid: Grid, centerRow: number, centerColumn: number, radius: number, light: number[]): void {
  for (let row = centerRow - radius; row <= centerRow + radius; row++) {
    for (let column = centerColumn - radius; column <= centerColumn + radius; column++) {
      const distance = Math.max(Math.abs(row - centerRow), Math.abs(column - centerColumn));
      if (moduleAt(grid, row, column) !== undefined) setModule(grid, row, column, !light.includes(distance));
    }
  }
}

function drawTiming(grid: Grid): void {
  for (let index = 8; index < grid.length - 8; index++) {
    setModule(grid, 6, index, index % 2 === 0);
    setModule(grid, index, 6, index % 2 === 0);
  }
}

/** Tells the reader the correction level (M is 0) and the mask, once around a corner and once along the two others. */
function drawFormat(grid: Grid, mask: number): void {
  const size = grid.length;
  const format = withCheckBits(mask, 0x537, 10) ^ 0x5412;
  const besideTiming = [0, 1, 2, 3, 4, 5, 7, 8];
  for (let bit = 0; bit < 15; bit++) {
    const dark = isBitSet(format, bit);
    if (bit < 8) {
      setModule(grid, besideTiming[bit] as number, 8, dark);
      setModule(grid, 8, size - 1 - bit, dark);
    } else {
      setModule(grid, 8, besideTiming[14 - bit] as number, dark);
      setModule(grid, size - 15 + bit, 8, dark);
    }
  }
  setModule(grid, size - 8, 8, true);
}

function drawVersion(grid: Grid, version: number): void {
  const bits = withCheckBits(version, 0x1f25, 12);
  for (let bit = 0; bit < 18; bit++) {
    const along = Math.floor(bit / 3);
    const across = grid.length - 11 + (bit % 3);
    setModule(grid, along, across, isBitSet(bits, bit));
    setModule(grid, across, along, isBitSet(bits, bit));
  }
}

const isBitSet = (bits: number, bit: number): boolean => ((bits >> bit) & 1) === 1;

/** The value with the remainder of its division by the generator behind it. */
function withCheckBits(value: number, generator: number, count: number): number {
  let remainder = value << count;
  for (let bit = 5; bit >= 0; bit--) {
    if (isBitSet(remainder, bit + count)) remainder ^= generator << bit;
  }
  return (value << count) | remainder;
}

/** Data fills the free modules in pairs of columns from the right, upwards and downwards in turn. */
function withData(grid: Grid, codewords: readonly number[], isInverted: (typeof masks)[number]): QrMatrix {
  const size = grid.length;
  const bits = codewords.flatMap((codeword) => [7, 6, 5, 4, 3, 2, 1, 0].map((bit) => isBitSet(codeword, bit)));
  // The timing column has no partner, so the pairs left of it are shifted by one.
  const pairs = Array.from({ length: (size - 1) / 2 }, (_, pair) => size - 1 - 2 * pair);
  let next = 0;
  for (const [pair, position] of pairs.entries()) {
    const right = position > 6 ? position : position - 1;
    for (let step = 0; step < size; step++) {
      const row = pair % 2 === 0 ? size - 1 - step : step;
      for (const column of [right, right - 1]) {
        if (moduleAt(grid, row, column) !== null) continue;
        setModule(grid, row, column, (bits[next++] ?? false) !== isInverted(row, column));
      }
    }
  }
  return grid as boolean[][];
}
