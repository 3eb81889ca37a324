import * as v from 'valibot';
import type { SqlValue } from '../core/database/database.ts';
import { readJson } from '../core/json.ts';
import { rowParts } from '../core/schema/row-parts.ts';
import type { TableDefinition } from '../core/schema/table.ts';
import { isoUtc } from '../core/time.ts';

export type RowData = Readonly<Record<string, unknown>>;

/** When the parts of a row were last changed; "*" stands for all that have no name there. */
export type PartTimes = Readonly<Record<string, string>>;
export const wholeRow = '*';

/**
 * The names under which a part's time may stand: of a JSON key, of the whole row, and of each column, as other versions may
 * know these apart or in another order.
 */
const namesOf = (table: TableDefinition, part: string): string[] => [
  part,
  ...columnsWith(table, part.split('.', 1)[0] as string),
  wholeRow,
];

/** Null where nothing says that the part was changed. */
export function timeOfPart(table: TableDefinition, times: PartTimes, part: string): number | null {
  // A newer version may name parts in a row that this one knows only as a whole.
  const names = part === wholeRow ? Object.keys(times) : namesOf(table, part);
  const known = names.flatMap((name) => (name in times ? (millisecondsOf(times[name]) ?? 0) : []));
  return known.length > 0 ? Math.max(...known) : null;
}

/** Of two versions of a row, or of what is known of it, the later time of each part. */
export function latestTimes(one: PartTimes, other: PartTimes): PartTimes {
  const latest: Record<string, string> = { ...one };
  for (const [part, time] of Object.entries(other)) {
    if ((millisecondsOf(latest[part]) ?? 0) <= (millisecondsOf(time) ?? 0)) latest[part] = time;
  }
  return latest;
}

/** A row with those parts of another version of it that are taken. Its times stay for the caller to set. */
export function takeParts(
  table: TableDefinition,
  row: RowData,
  other: RowData,
  isTaken: (part: string) => boolean,
): RowData {
  const taken: Record<string, unknown> = {};
  for (const [column, value] of Object.entries(other)) {
    if (row[column] === value || column === 'updated_at') continue;
    const part = partOf(table, column);
    const keys = table.merge?.parts?.byKey?.includes(column) ? [readObject(row[column]), readObject(value)] : [];
    const [ownKeys, otherKeys] = keys;
    if (ownKeys && otherKeys) {
      const merged = takeKeys(ownKeys, otherKeys, (key) => isTaken(`${column}.${key}`));
      // Written by somebody else, the same object may be another text.
      taken[column] = isSame(merged, otherKeys)
        ? value
        : isSame(merged, ownKeys)
          ? row[column]
          : JSON.stringify(merged);
    } else if (isTaken(part)) taken[column] = value;
  }
  // It counts the changes, whoever made them.
  const version = Math.max(Number(row.version), Number(other.version));
  return { ...row, ...taken, ...(table.merge?.parts && version > 0 && { version }) };
}

function takeKeys(row: RowData, other: RowData, isTaken: (key: string) => boolean): RowData {
  const all = new Set([...Object.keys(row), ...Object.keys(other)]);
  return Object.fromEntries(
    [...all].flatMap((key) => {
      const source = isTaken(key) ? other : row;
      return key in source ? [[key, source[key]]] : [];
    }),
  );
}

const objectShape = v.record(v.string(), v.unknown());
const readObject = (value: unknown): RowData | null =>
  typeof value === 'string' && value.startsWith('{') ? readJson(value, objectShape) : null;

/** For values as JSON gives them; keys may come in any order. */
export function isSame(one: unknown, other: unknown): boolean {
  if (typeof one !== 'object' || typeof other !== 'object' || one === null || other === null) return one === other;
  const [keys, otherKeys] = [Object.keys(one), Object.keys(other)];
  return (
    Array.isArray(one) === Array.isArray(other) &&
    keys.length === otherKeys.length &&
    keys.every((key) => key in other && isSame((one as RowData)[key], (other as RowData)[key]))
  );
}

const groups = new WeakMap<TableDefinition, ReadonlyMap<string, readonly string[]>>();

/** What is changed together with a column, which stands among it. */
export function columnsWith(table: TableDefinition, column: string): readonly string[] {
  let known = groups.get(table);
  if (!known) {
    known = new Map(rowParts(table).flatMap((columns) => columns.map((each) => [each, columns])));
    groups.set(table, known);
  }
  return known.get(column) ?? [column];
}

/** The name by which this version knows the part with a column. It isn't told to others. */
export const partOf = (table: TableDefinition, column: string): string =>
  table.merge?.parts ? (columnsWith(table, column)[0] as string) : wholeRow;

/** Whether a part of the row has reached a state that it never leaves. */
export const hasEnded = ({ merge }: TableDefinition, row: RowData): boolean =>
  merge?.terminal?.values.includes(String(row[merge.terminal.column] ?? '')) ?? false;

/** The part with that state: null where a row of this kind never ends. */
export const endingPart = (table: TableDefinition): string | null =>
  table.merge?.terminal ? partOf(table, table.merge.terminal.column) : null;

/** The form in which a value from the server is kept; whether the column takes it is another question. */
export const storedValue = (value: unknown): SqlValue =>
  typeof value === 'boolean'
    ? Number(value)
    : typeof value === 'object' && value !== null
      ? JSON.stringify(value)
      : (value as SqlValue);

/** A time by which a merged row beats both of its versions on every device. */
export function nextUpdatedAt(...times: readonly unknown[]): string {
  const latest = Math.max(...times.map((time) => millisecondsOf(time) ?? 0));
  return isoUtc(new Date(latest === 0 ? Date.now() : latest + 1));
}

/** After it, times have more digits and no longer sort as texts. */
const lastTime = Date.parse('9999-12-31T23:59:59Z');

/** Null for what is no time. */
export function millisecondsOf(time: unknown): number | null {
  const milliseconds = typeof time === 'string' ? Date.parse(time) : Number.NaN;
  return milliseconds <= lastTime ? milliseconds : null;
}
