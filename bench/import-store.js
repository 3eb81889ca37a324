// A worker in the browser: puts the bench's store in the place of the app's own.
import sqlite3InitModule from './sqlite/index.mjs';

const sqlite = await sqlite3InitModule();
const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'kovani-store' });
const file = await fetch('./store');
const reader = file.body.getReader();
await pool.importDb('/kovani.db', async () => (await reader.read()).value);
postMessage('imported');
