/**
 * A column as SQLite declares it. The text goes into CREATE TABLE unchanged, and the type of a row is read
 * from the same text, so that the two can't drift apart.
 */
export type ColumnDefinition = `${'TEXT' | 'INTEGER'}${string}`;

export interface TableDefinition {
  /** The app builds that have this table; all of them when missing. */
  readonly builds?: readonly string[];
  /** The columns that name a row on every device. */
  readonly syncKey?: readonly string[];
  /** No other device gets the rows. */
  readonly staysHere?: true;
  /** Where only some rows are shared: a column of the key, and the values that leave the device. */
  readonly syncFilter?: { readonly column: string; readonly values: readonly string[] };
  /** Only for a key of several columns. */
  readonly primaryKey?: readonly string[];
  /** Where rows say what belongs to what, such as a part to a package: both columns. There is one row for each pair. */
  readonly pair?: readonly [whole: string, part: string];
  /** How a row pulled from the server meets the one that is here. */
  readonly merge?: MergeRule;
  readonly columns: Readonly<Record<string, ColumnDefinition>>;
  /** Index name to its columns, with UNIQUE in front where it is one. */
  readonly indexes?: Readonly<Record<string, string>>;
}

/** What becomes of a row that several devices have changed before they heard of each other. */
interface MergeRule {
  /**
   * The row has parts, and the latest change of each counts: several people work on it at once. Each column is one, but
   * for those that only make sense together, and for JSON in which each key is one. Missing: the latest version of the
   * row counts as a whole.
   */
  readonly parts?: {
    readonly together?: readonly (readonly string[])[];
    readonly byKey?: readonly string[];
  };
  /** A row that reached one of these values never goes back. */
  readonly terminal?: { readonly column: string; readonly values: readonly string[] };
  /** Columns that keep their value once they have one, unless somebody empties just them. */
  readonly sticky?: readonly string[];
  /**
   * Times of which the earliest stays: several devices may begin the same row. Of one that doesn't tell when it was changed,
   * the version with that time stays as a whole.
   */
  readonly earliest?: readonly string[];
}

/** Each table says whether a shop's other phones get its rows, as nobody notices there that they are missing. */
type SyncKeyOrStaysHere = { readonly syncKey: readonly string[] } | { readonly staysHere: true };

export function defineTables<const Tables extends Record<string, TableDefinition>>(
  tables: Record<keyof Tables, SyncKeyOrStaysHere> & Tables,
): Tables {
  return tables;
}

interface ColumnParts {
  type: string;
  notNull: boolean;
  /** The default as SQL, such as "'DRAFT'" or "0". */
  default: string | null;
}

export function columnParts(definition: ColumnDefinition): ColumnParts {
  return {
    type: definition.split(' ', 1)[0] as string,
    notNull: definition.includes(' NOT NULL'),
    default: / DEFAULT ('[^']*'|\S+)/.exec(definition)?.[1] ?? null,
  };
}
