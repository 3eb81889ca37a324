import type { Sqlite3Static, Database as SqliteConnection } from '@sqlite.org/sqlite-wasm';
import type { SchemaContract } from '../schema/contract.ts';
import { type SqlRow, Statement } from './statement.ts';

export type SqlValue = string | number | boolean | null | Uint8Array;

const cachedStatements = 300;

/** The store's one SQLite connection, with the statements that it has already prepared. */
export class AppDatabase {
  /** Open levels of `runInTransaction`, the only one who changes it. */
  transactionDepth = 0;
  /** What `afterTransaction` was asked to do. */
  readonly waitingWork: (() => void)[] = [];
  /** Hears where a stored value can't be read: the error log, once there is one. */
  onUnreadable: (place: string) => void = () => undefined;
  private quietChanges = 0;
  /** SQL text to statement; the first is the least recently used. */
  private readonly statements = new Map<string, Statement>();

  constructor(
    private readonly sqlite: Sqlite3Static,
    readonly connection: SqliteConnection,
    readonly contract: SchemaContract,
  ) {}

  selectAll<Result extends object = SqlRow>(sql: string, params: readonly SqlValue[] = []): Result[] {
    return this.withStatement(sql, params, (statement) => {
      const rows: Result[] = [];
      while (statement.step()) rows.push(statement.readRow() as Result);
      return rows;
    });
  }

  selectOne<Result extends object = SqlRow>(sql: string, params: readonly SqlValue[] = []): Result | null {
    return this.withStatement(sql, params, (statement) => (statement.step() ? (statement.readRow() as Result) : null));
  }

  /** Runs a statement that gives no rows; without parameters the text may hold several. */
  execute(sql: string, params: readonly SqlValue[] = []): void {
    if (params.length === 0) this.connection.exec(sql);
    else this.withStatement(sql, params, (statement) => statement.step());
  }

  /** Changes rows on which nothing rests that a screen shows: `totalChangeCount` passes them over. */
  executeQuietly(sql: string, params: readonly SqlValue[]): void {
    const before = this.connection.changes(true);
    this.execute(sql, params);
    this.quietChanges += this.connection.changes(true) - before;
  }

  /** Something that screens show is another than before, although no row says so. */
  noteChange(): void {
    this.quietChanges--;
  }

  /** Rows changed by the statement that ran last. */
  lastChangeCount(): number {
    return this.connection.changes();
  }

  /** Rows changed since the database was opened: who sees another figure than before must read again. */
  totalChangeCount(): number {
    return this.connection.changes(true) - this.quietChanges;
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
  ): Result {
    const cached = params.length > 0;
    const statement = cached ? this.cachedStatement(sql) : this.prepare(sql);
    try {
      statement.bind(params);
      return use(statement);
    } finally {
      if (cached) statement.reset();
      else statement.finalize();
    }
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
    return new Statement(this.sqlite, this.connection, sql);
  }
}
