import { AppError } from '../../../core/errors.ts';
import type { ColumnChoice } from '../columns/column-choice.ts';
import { type SheetRow, textAt } from '../file/sheet.ts';
import { type Cell, CellProblem } from './cell-parsers.ts';

/** What becomes of a row of the file. */
export interface ImportRow {
  line: number;
  /** "Budi · +62812…" */
  label: string;
  action: 'create' | 'update' | 'unchanged';
  /** What keeps the whole file from being saved. */
  errors: string[];
  /** What its user should know. */
  warnings: string[];
  /** By its ID somebody or something known gets another name. */
  isRenamed: boolean;
  /** Names, prices and balances that will be saved, beside those that they replace: "harga jual: Rp9.000 → Rp10.000". */
  values: string[];
  /** Its stock isn't taken, as it is counted here already, and is another one. */
  losesStock: boolean;
}

export interface CheckedRow extends ImportRow {
  /** Writes the row and tells how many opening balances it brought. Only rows without errors are saved. */
  save?: () => number;
}

/** Knows how one kind of rows is checked and saved, for one run over one file. */
export interface Importer {
  check(row: ImportRow, cells: RowCells): CheckedRow;
  /** Comes last, within the same transaction. */
  finish?(): void;
  /** How it reads the file as a whole, and what may be wrong with that. */
  notes?(rows: readonly ImportRow[]): string[];
}

/** What stands in the column of this key, row by row; null when the file has no such column. */
export type TextsOf = (key: string) => string[] | null;

export const newImportRow = ({ line }: SheetRow): ImportRow => ({
  line,
  label: '',
  action: 'create',
  errors: [],
  warnings: [],
  isRenamed: false,
  values: [],
  losesStock: false,
});

/** Tells whether a value is another than before, and shows both. An empty text is no value. */
export function noteValue({ values }: ImportRow, word: string, former: string, next: string): boolean {
  if (former === next) return false;
  values.push(`${word}: ${former === '' ? next : `${former} → ${next || '-'}`}`);
  return true;
}

/** The cells of one row by the keys of their columns. */
export class RowCells {
  constructor(
    private readonly source: SheetRow,
    private readonly choice: ColumnChoice,
    private readonly errors: string[],
    /** What the row was called in the export of this app, from which it comes; null for files of others. */
    readonly ownId: string | null = null,
  ) {}

  /** What a cell holds; null when it is empty, or wrong and noted as such. */
  read<Value>(key: string, parse: (cell: Cell) => Value): Value | null {
    const column = this.choice.indexOf(key);
    const text = textAt(this.source, column);
    const isNumber = this.source.numberColumns.has(column);
    return text === '' ? null : this.attempt(() => parse({ label: wordsOf(key), text, isNumber }));
  }

  /** Whether the file has this column at all. */
  has(key: string): boolean {
    return this.choice.includes(key);
  }

  /** The same row as if the file hadn't these columns. */
  without(keys: readonly string[]): RowCells {
    const choice = this.choice.map((key) => (key !== null && keys.includes(key) ? null : key));
    return new RowCells(this.source, choice, this.errors, this.ownId);
  }

  /** The cell can't stay empty. */
  require(key: string): void {
    if (!textAt(this.source, this.choice.indexOf(key))) this.refuse(`${wordsOf(key)} wajib diisi`);
  }

  refuse(problem: string): void {
    this.errors.push(problem);
  }

  /** Does what a row asks for, or notes why that can't be. */
  attempt<Value>(work: () => Value): Value | null {
    try {
      return work();
    } catch (problem) {
      if (!(problem instanceof CellProblem || problem instanceof AppError)) throw problem;
      this.errors.push(problem.message);
      return null;
    }
  }
}

const wordsOf = (key: string): string => key.replaceAll('_', ' ');

/** Notes which rows use a value that only one may have. */
export class SeenValues {
  private readonly lines = new Map<string, number>();

  /** Adds a problem where an earlier row has the same. */
  note(row: ImportRow, what: string, value: string | null): void {
    if (value === null) return;
    const key = `${what} ${value}`;
    const earlier = this.lines.get(key);
    if (earlier === undefined) this.lines.set(key, row.line);
    else row.errors.push(`${what} sama dengan baris ${earlier}`);
  }
}

/** Tells which cells have no place with this kind of rows. What led here by its code already has it. */
export function noteIgnored(
  { warnings }: ImportRow,
  cells: RowCells,
  found: { variantId: string | null } | null,
  kind: string,
  keys: readonly string[],
): void {
  if (found?.variantId && cells.ownId === null) return;
  const ignored = keys.filter((key) => cells.read(key, ({ text }) => text !== '0'));
  if (ignored.length > 0) warnings.push(`diabaikan untuk ${kind}: ${ignored.join(', ').replaceAll('_', ' ')}`);
}

/** What is given of some values. */
export type Given<Values> = { [Name in keyof Values]?: NonNullable<Values[Name]> };

/** The values that a file gives and the store doesn't have yet. */
export function changedValues<Values extends object>(given: Values, stored: object): Given<Values> {
  const changed = Object.entries(given).filter(
    ([column, value]) => value !== null && value !== (stored as Record<string, unknown>)[column],
  );
  return Object.fromEntries(changed) as Given<Values>;
}
