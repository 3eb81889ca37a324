import address from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url';

/** SQLite itself. The browser fetches and compiles it while the rest of the worker is still on its way. */
export const sqliteProgram = WebAssembly.compileStreaming(fetch(address));
