import type { Sqlite3Static, Database as SqliteConnection } from '@sqlite.org/sqlite-wasm';
import type { SchemaContract } from '../schema/contract.ts';
import { type SqlRow, Statement } from './statement.ts';
import { noTables, type TouchedTables, watchTables } from './touched-tables.ts';

export type SqlValue = string | number | boolean | null | Uint8Array;

const cachedStatements = 300;

/** Where an answer or a change is about more than rows. */
const anything = 'anything';

/** On which tables an answer rests; null when on something else too, such as a file, the server or what is in memory. */
export type RestsOn = readonly string[] | null;

/** The store's one SQLite connection, with the statements that it has already prepared. */
export class AppDatabase {
  /** Open levels of `runInTransaction`, the only one who changes it. */
  transactionDepth = 0;
  /** What `afterTransaction` was asked to do. */
  readonly waitingWork: (() => void)[] = [];
  /** Hears where a stored value can't be read: the error log, once there is one. */
  onUnreadable: (place: string) => void = () => undefined;
  private rowsChanged = 0;
  private changeCount = 0;
  private isQuiet = false;
  /** At which of all changes each table was changed last. */
  private readonly changedAt = new Map<string, number>();
  /** On what the answer rests that is being worked out now. */
  private sources = new Set<string>();
  private readonly remembered = new Map<
    string,
    { mark: string; at: number; restsOn: readonly string[]; result: unknown }
  >();
  /** What the statement touches that is being prepared or run. */
  private touched = noTables();
  /** SQL text to statement; the first is the least recently used. */
  private readonly statements = new Map<string, Statement>();

  constructor(
    private readonly sqlite: Sqlite3Static,
    readonly connection: SqliteConnection,
    readonly contract: SchemaContract,
  ) {
    watchTables(sqlite, connection, () => this.touched);
  }

  selectAll<Result extends object = SqlRow>(sql: string, params: readonly SqlValue[] = []): Result[] {
    return this.withStatement(sql, params, (statement) => {
      const rows: Result[] = [];
      while (statement.step()) rows.push(statement.readRow() as Result);
      return rows;
    });
  }

  selectOne<Result extends object = SqlRow>(
    sql: string,
    params: readonly SqlValue[] = [],
    staysPrepared = params.length > 0,
  ): Result | null {
    const read = (statement: Statement) => (statement.step() ? (statement.readRow() as Result) : null);
    return this.withStatement(sql, params, read, staysPrepared);
  }

  /** Runs a statement that gives no rows; without parameters the text may hold several. */
  execute(sql: string, params: readonly SqlValue[] = [], staysPrepared = true): void {
    if (params.length > 0) {
      this.withStatement(sql, params, (statement) => statement.step(), staysPrepared);
      return;
    }
    this.touched = noTables();
    try {
      this.connection.exec(sql);
    } finally {
      this.noteWritten(this.touched);
    }
  }

  /** Changes rows on which nothing rests that a screen shows: `totalChangeCount` passes them over. */
  executeQuietly(sql: string, params: readonly SqlValue[]): void {
    this.isQuiet = true;
    try {
      this.execute(sql, params);
    } finally {
      this.isQuiet = false;
    }
  }

  /** Something that screens show is another than before, although no row says so. */
  noteChange(): void {
    this.changedAt.set(anything, ++this.changeCount);
  }

  /** Rows changed by the statement that ran last. */
  lastChangeCount(): number {
    return this.connection.changes();
  }

  /** Grows with each change: who sees another figure than before must read again. */
  totalChangeCount(): number {
    return this.changeCount;
  }

  /** The tables that were changed since that figure was read; null when more than rows has changed. */
  tablesChangedSince(count: number): RestsOn {
    return namesOf([...this.changedAt].flatMap(([table, at]) => (at > count ? table : [])));
  }

  /** What an answer rests on, as far as it is worked out at once. */
  watchSources<Result>(read: () => Result): { result: Result; restsOn: RestsOn } {
    this.sources = new Set();
    const result = read();
    return { result, restsOn: namesOf([...this.sources]) };
  }

  /**
   * What takes long to work out is kept until a table has changed on which it rests, or the mark is another one, such as
   * the day. Nothing is kept of an open transaction, which may be rolled back.
   */
  remember<Result>(name: string, mark: string, read: () => Result): Result {
    const known = this.remembered.get(name);
    const isKnown = known?.mark === mark && !known.restsOn.some((table) => (this.changedAt.get(table) ?? 0) > known.at);
    if (known && isKnown) {
      for (const table of known.restsOn) this.sources.add(table);
      return known.result as Result;
    }
    const at = this.changeCount;
    const { sources } = this;
    const { result, restsOn } = this.watchSources(read);
    for (const source of sources) this.sources.add(source);
    if (restsOn && !this.isTransactionOpen()) this.remembered.set(name, { mark, at, restsOn, result });
    return result;
  }

  /** The answer that is being worked out may rest on more than rows. */
  noteOtherSource(): void {
    this.sources.add(anything);
  }

  /** True from BEGIN until SQLite has closed the transaction, whoever asked for it. */
  isTransactionOpen(): boolean {
    return this.sqlite.capi.sqlite3_get_autocommit(this.connection) === 0;
  }

  close(): void {
    for (const statement of this.statements.values()) statement.finalize();
    this.statements.clear();
    this.connection.close();
  }

  private withStatement<Result>(
    sql: string,
    params: readonly SqlValue[],
    use: (statement: Statement) => Result,
    staysPrepared = params.length > 0,
  ): Result {
    const statement = staysPrepared ? this.cachedStatement(sql) : this.prepare(sql);
    const { touched } = statement;
    this.touched = touched;
    try {
      statement.bind(params);
      return use(statement);
    } finally {
      if (staysPrepared) statement.reset();
      else statement.finalize();
      for (const table of touched.read) this.sources.add(table);
      if (touched.written.size > 0) this.noteWritten(touched);
    }
  }

  private noteWritten({ written }: TouchedTables): void {
    const rowsChanged = this.connection.changes(true);
    if (rowsChanged === this.rowsChanged) return;
    this.rowsChanged = rowsChanged;
    if (this.isQuiet) return;
    this.changeCount += 1;
    for (const table of written) this.changedAt.set(table, this.changeCount);
  }

  private cachedStatement(sql: string): Statement {
    let statement = this.statements.get(sql);
    if (statement) {
      this.statements.delete(sql);
    } else {
      if (this.statements.size >= cachedStatements) {
        const [oldest, unused] = this.statements.entries().next().value as [string, Statement];
        this.statements.delete(oldest);
        unused.finalize();
      }
      statement = this.prepare(sql);
    }
    this.statements.set(sql, statement);
    return statement;
  }

  private prepare(sql: string): Statement {
    this.touched = noTables();
    return new Statement(this.sqlite, this.connection, sql, this.touched);
  }
}

const namesOf = (sources: readonly string[]): RestsOn => (sources.includes(anything) ? null : sources);
