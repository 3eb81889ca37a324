import * as v from 'valibot';

/** What a piece of JSON must look like, and the type that it then has: `v.object({ token: v.string() })`. */
export type Shape<Value> = v.GenericSchema<unknown, Value>;

/**
 * Reads JSON that somebody else may have written: other devices, other versions, the server. What is missing, damaged
 * or of another shape is null, since none of that may stop a shop.
 */
export function readJson<Value>(json: string | null | undefined, shape: Shape<Value>): Value | null {
  try {
    const read = v.safeParse(shape, JSON.parse(json ?? ''));
    return read.success ? read.output : null;
  } catch {
    return null;
  }
}

/** A list without the elements that don't fit; with `v.array` one of those spoils the whole list. */
export const listOf = <Value>(element: Shape<Value>) =>
  v.pipe(
    v.array(v.unknown()),
    v.transform((values) =>
      values.flatMap((value) => {
        const read = v.safeParse(element, value);
        return read.success ? [read.output] : [];
      }),
    ),
  );
