/** Gives a whole number from 0 on, below the limit. */
export type Random = (limit: number) => number;

/** Numbers that look random and are the same in every run. */
export function seededRandom(seed: number): Random {
  let state = seed;
  return (limit) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
}

export const oneOf = <Value>(random: Random, values: readonly Value[]): Value => values[random(values.length)] as Value;

/** Stands in for `crypto.getRandomValues`, so that ids and codes are the same in every run too. */
export function seededBytes(seed: number): typeof crypto.getRandomValues {
  const random = seededRandom(seed);
  return (values) => {
    const bytes = new Uint8Array(values.buffer, values.byteOffset, values.byteLength);
    for (const index of bytes.keys()) bytes[index] = random(256);
    return values;
  };
}
