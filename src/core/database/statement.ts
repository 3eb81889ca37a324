import type { PreparedStatement, Sqlite3Static, Database as SqliteConnection } from '@sqlite.org/sqlite-wasm';
import { AppError } from '../errors.ts';
import type { SqlValue } from './database.ts';
import { noTables } from './touched-tables.ts';

export type SqlRow = Record<string, string | number | boolean | null | Uint8Array>;

const decoder = new TextDecoder();

/**
 * Every amount and quantity is whole, and small enough to be exact. SQLite would also keep half a rupiah or an infinite
 * one, so whatever is written passes here, wherever it came from.
 */
function requireWholeNumber(value: number): void {
  if (Number.isSafeInteger(value)) return;
  const message =
    'Ada angka yang terlalu besar atau bukan bilangan bulat. Periksa jumlah dan harganya, lalu coba lagi.';
  throw new AppError('INVALID', message, String(value));
}

/** What each row needs of the library: to find it among a thousand names takes as long as to read a value. */
const rowFunctions = ({ capi, wasm: { exports } }: Sqlite3Static) => ({
  step: exports.sqlite3_step,
  typeOf: exports.sqlite3_column_type,
  numberIn: exports.sqlite3_column_double,
  bytesIn: exports.sqlite3_column_blob,
  lengthOf: exports.sqlite3_column_bytes,
  row: capi.SQLITE_ROW,
  done: capi.SQLITE_DONE,
  text: capi.SQLITE_TEXT,
  integer: capi.SQLITE_INTEGER,
  float: capi.SQLITE_FLOAT,
  blob: capi.SQLITE_BLOB,
});

/**
 * A prepared statement that passes values through SQLite's own functions. The library's methods check and convert so
 * much at every value that a row takes ten times as long as SQLite needs to find it.
 */
export class Statement {
  private readonly prepared: PreparedStatement;
  private readonly pointer: unknown;
  private columnNames: string[] = [];
  private isQuestion: boolean[] = [];
  private readonly library: ReturnType<typeof rowFunctions>;

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly connection: SqliteConnection,
    sql: string,
    readonly touched = noTables(),
  ) {
    this.prepared = connection.prepare(sql);
    this.pointer = this.prepared.pointer;
    this.library = rowFunctions(sqlite);
  }

  bind(values: readonly SqlValue[]): void {
    const { exports } = this.sqlite.wasm;
    for (let index = 0; index < values.length; index++) {
      const value = values[index] as SqlValue;
      const position = index + 1;
      const isBound =
        typeof value === 'string'
          ? this.bindText(position, value)
          : value === null
            ? exports.sqlite3_bind_null(this.pointer, position) === 0
            : value === ((value as number) | 0) && exports.sqlite3_bind_int(this.pointer, position, value) === 0;
      if (isBound) continue;
      if (typeof value === 'number') requireWholeNumber(value);
      // The library knows the rarer kinds, and says what is wrong.
      this.prepared.bind(position, value as Exclude<SqlValue, boolean>);
    }
  }

  private bindText(position: number, text: string): boolean {
    const { capi, wasm } = this.sqlite;
    const size = 3 * text.length + 1;
    const memory = wasm.alloc(size);
    const length = wasm.jstrcpy(text, wasm.heap8u(), memory, size, false);
    // SQLite frees the memory when it needs the text no longer.
    return wasm.exports.sqlite3_bind_text(this.pointer, position, memory, length, capi.SQLITE_WASM_DEALLOC) === 0;
  }

  /** Goes to the next row; false when there is none. */
  step(): boolean {
    const { step, row, done } = this.library;
    const result = step(this.pointer);
    if (result !== row && result !== done) this.connection.checkRc(result);
    return result === row;
  }

  /**
   * Whole numbers come as double: exact up to 2^53, far beyond any amount, and much faster than BigInt. SQLite has no
   * truth values, so a query asks for them by name: `status = 'VOIDED' AS isVoided` gives true or false.
   */
  readRow(): SqlRow {
    const { typeOf, text, integer, float, blob } = this.library;
    // A changed table changes what "*" stands for.
    if (this.columnNames.length !== this.sqlite.wasm.exports.sqlite3_data_count(this.pointer)) {
      this.columnNames = this.prepared.getColumnNames();
      this.isQuestion = this.columnNames.map((name) => /^(is|has|can|may|needs)[A-Z]/.test(name));
    }
    const row: SqlRow = {};
    for (let index = 0; index < this.columnNames.length; index++) {
      const type = typeOf(this.pointer, index);
      row[this.columnNames[index] as string] =
        type === text
          ? this.readText(index)
          : type === integer || type === float
            ? this.readNumber(index)
            : type === blob
              ? this.readBytes(index).slice()
              : null;
    }
    return row;
  }

  private readNumber(index: number): number | boolean {
    const value = this.library.numberIn(this.pointer, index);
    return this.isQuestion[index] ? value !== 0 : value;
  }

  private readText(index: number): string {
    return decoder.decode(this.readBytes(index));
  }

  /** Seen in place: they are gone with the next step. */
  private readBytes(index: number): Uint8Array {
    const { bytesIn, lengthOf } = this.library;
    const start = bytesIn(this.pointer, index);
    return this.sqlite.wasm.heap8u().subarray(start, start + lengthOf(this.pointer, index));
  }

  /** Makes the statement ready for its next run. */
  reset(): void {
    const { exports } = this.sqlite.wasm;
    exports.sqlite3_reset(this.pointer);
    exports.sqlite3_clear_bindings(this.pointer);
  }

  finalize(): void {
    this.prepared.finalize();
  }
}
