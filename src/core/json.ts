import * as v from 'valibot';
import type { AppDatabase } from './database/database.ts';

/** What a piece of JSON must look like, and the type that it then has: `v.object({ name: v.string() })`. */
export type Shape<Value> = v.GenericSchema<unknown, Value>;

/**
 * Reads JSON that somebody else may have written: other devices, other versions, the server. What is missing, damaged
 * or of another shape is null, since none of that may stop a shop.
 */
export function readJson<Value>(json: string | null | undefined, shape: Shape<Value>): Value | null {
  if (typeof json !== 'string') return null;
  try {
    const read = v.safeParse(shape, JSON.parse(json));
    return read.success ? read.output : null;
  } catch {
    return null;
  }
}

/** The same for what the app can't do without: support hears of a place that can't be read. */
export function readStoredJson<Value>(
  database: AppDatabase,
  place: string,
  json: string,
  shape: Shape<Value>,
): Value | null {
  const value = readJson(json, shape);
  if (value === null) database.onUnreadable(place);
  return value;
}

/** For an object of which every part may be missing: when all of it is, the shape's own fallbacks remain. */
export const readJsonObject = <Value>(json: string | null | undefined, shape: Shape<Value>): Value | null =>
  readJson(json, shape) ?? readJson('{}', shape);

/** The elements of a stored list that fit; none when it can't be read. */
export const readList = <Value>(json: string | null | undefined, element: Shape<Value>): Value[] =>
  readJson(json, listOf(element)) ?? [];

/** A stored list of ids, rights and the like. */
export const readTexts = (json: string | null | undefined): string[] => readList(json, filledText);

export const filledText = v.pipe(v.string(), v.nonEmpty());

/** Some write 1500 as 1500.0, or with a fraction that means nothing. */
export const wholeNumber = v.pipe(v.number(), v.transform(Math.trunc));

/** Null for whatever doesn't fit, where that must not spoil the object around it. */
export const orNull = <Value>(shape: Shape<Value>) => v.fallback(v.nullable(shape), null);

/** The same for what is left out when it is written back. */
export const orUndefined = <Value>(shape: Shape<Value>) => v.fallback(v.optional(shape), undefined);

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

/** An object of which all may be missing: the fallbacks of its entries remain. */
export function section<Entries extends v.ObjectEntries>(entries: Entries) {
  const shape = v.object(entries);
  return v.fallback(shape, () => v.parse(shape, {}));
}

/** A whole number between two others; anything else is the usual one. */
export const wholeBetween = (least: number, most: number, usual: number) =>
  v.fallback(v.pipe(v.number(), v.integer(), v.minValue(least), v.maxValue(most)), usual);

/** An object that is written back later: what other versions have put into it stays there. */
export const openObject = <Entries extends v.ObjectEntries>(
  entries: Entries,
): Shape<v.InferOutput<v.ObjectSchema<Entries, undefined>>> => v.looseObject(entries);
