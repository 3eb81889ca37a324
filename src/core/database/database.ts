import type { PreparedStatement, Sqlite3Static, Database as SqliteConnection } from '@sqlite.org/sqlite-wasm';
import type { SchemaContract } from '../schema/contract.ts';

export type SqlValue = string | number | boolean | null | Uint8Array;
type SqlRow = Record<string, string | number | null | Uint8Array>;

const cachedStatements = 300;

/** The store's one SQLite connection, with the statements that it has already prepared. */
export class AppDatabase {
  /** Open levels of `runInTransaction`, the only one who changes it. */
  transactionDepth = 0;
  /** SQL text to statement; the first is the least recently used. */
  private readonly statements = new Map<string, PreparedStatement>();

  constructor(
    private readonly sqlite: Sqlite3Static,
    readonly connection: SqliteConnection,
    readonly contract: SchemaContract,
  ) {}

  selectAll<Result extends object = SqlRow>(sql: string, params: readonly SqlValue[] = []): Result[] {
    return this.withStatement(sql, params, (statement) => {
      const rows: Result[] = [];
      if (!statement.step()) return rows;
      const names = statement.getColumnNames();
      do rows.push(this.readRow(statement, names) as Result);
      while (statement.step());
      return rows;
    });
  }

  selectOne<Result extends object = SqlRow>(sql: string, params: readonly SqlValue[] = []): Result | null {
    return this.withStatement(sql, params, (statement) =>
      statement.step() ? (this.readRow(statement, statement.getColumnNames()) as Result) : null,
    );
  }

  /** Runs a statement that gives no rows; without parameters the text may hold several. */
  execute(sql: string, params: readonly SqlValue[] = []): void {
    if (params.length === 0) this.connection.exec(sql);
    else this.withStatement(sql, params, (statement) => statement.step());
  }

  /** Rows changed by the statement that ran last. */
  lastChangeCount(): number {
    return this.connection.changes();
  }

  /** Rows changed since the database was opened: who sees another figure than before must read again. */
  totalChangeCount(): number {
    return this.connection.changes(true);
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
    use: (statement: PreparedStatement) => Result,
  ): Result {
    const cached = params.length > 0;
    const statement = cached ? this.cachedStatement(sql) : this.connection.prepare(sql);
    try {
      if (cached) statement.bind(params as SqlValue[]);
      return use(statement);
    } finally {
      if (cached) statement.resetNoThrow(true);
      else statement.finalize();
    }
  }

  private cachedStatement(sql: string): PreparedStatement {
    let statement = this.statements.get(sql);
    if (statement) {
      this.statements.delete(sql);
    } else {
      if (this.statements.size >= cachedStatements) {
        const [oldest, unused] = this.statements.entries().next().value as [string, PreparedStatement];
        this.statements.delete(oldest);
        unused.finalize();
      }
      statement = this.connection.prepare(sql);
    }
    this.statements.set(sql, statement);
    return statement;
  }

  /** Whole numbers come as double: exact up to 2^53, far beyond any amount, and much faster than BigInt. */
  private readRow(statement: PreparedStatement, names: readonly string[]): SqlRow {
    const { capi } = this.sqlite;
    const row: SqlRow = {};
    for (let index = 0; index < names.length; index++) {
      const type = capi.sqlite3_column_type(statement, index);
      row[names[index] as string] =
        type === capi.SQLITE_TEXT
          ? capi.sqlite3_column_text(statement, index)
          : type === capi.SQLITE_INTEGER || type === capi.SQLITE_FLOAT
            ? capi.sqlite3_column_double(statement, index)
            : type === capi.SQLITE_BLOB
              ? (statement.getBlob(index) ?? new Uint8Array())
              : null;
    }
    return row;
  }
}
