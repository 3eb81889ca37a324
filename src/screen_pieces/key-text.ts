/** Tells readings apart by all that they were asked with. Plain JSON takes one Set or Map for another. */
export const keyText = (key: readonly unknown[]): string =>
  JSON.stringify(key, (_, value) => {
    if (value instanceof Set) return { set: [...value] };
    if (value instanceof Map) return { map: [...value] };
    return value;
  });
