import sqlite3InitModule, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { errorText, incompleteApp } from '../../core/errors.ts';
import { sqliteProgram } from './sqlite-program.ts';

/** Its types don't tell of this option. Without it, SQLite would fetch its program only now. */
const init = sqlite3InitModule as (options: {
  instantiateWasm: (imports: WebAssembly.Imports, done: (instance: WebAssembly.Instance) => void) => void;
}) => Promise<Sqlite3Static>;

/** Its program is a file of its own, which may not have come. */
export async function loadSqlite(): Promise<Sqlite3Static> {
  try {
    const program = await sqliteProgram;
    return await init({ instantiateWasm: (imports, done) => done(new WebAssembly.Instance(program, imports)) });
  } catch (error) {
    throw incompleteApp(errorText(error));
  }
}
