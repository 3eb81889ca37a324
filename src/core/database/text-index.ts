import type { Progress } from '../long-work.ts';
import { deleteMeta, readMeta, writeMeta } from '../settings.ts';
import type { AppDatabase } from './database.ts';
import { quoted } from './rows.ts';
import { runInTransaction } from './transaction.ts';

/** Leads from any part of a text to its rows, by all groups of three letters that they hold. Triggers keep it. */
export interface TextIndex {
  name: string;
  table: string;
  /** A query for the rowid ("row") and the searched texts ("words") of every row. */
  texts: string;
  /** The tables that the texts come from: in which columns, and for which rows of the index when NEW has changed. */
  sources: Readonly<Record<string, { columns: readonly string[]; rows: string }>>;
}

/** For the device's own schema. The rows of a store that is older than its index wait for `fillTextIndexes`. */
export function textIndexSchema({ name, table, texts, sources }: TextIndex): string {
  const triggers = Object.entries(sources).map(([source, { columns, rows }]) => {
    // Not INSERT OR REPLACE: the statement that fires a trigger overrules how its conflicts are resolved.
    const renew = `BEGIN
      DELETE FROM ${name} WHERE rowid IN (${rows});
      INSERT INTO ${name} (rowid, words) SELECT row, words FROM (${texts}) WHERE row IN (${rows}); END;`;
    const changed = columns.map((column) => `OLD.${column} IS NOT NEW.${column}`).join(' OR ');
    return `
      CREATE TRIGGER IF NOT EXISTS ${name}_${source}_insert AFTER INSERT ON ${source} ${renew}
      CREATE TRIGGER IF NOT EXISTS ${name}_${source}_update AFTER UPDATE ON ${source} WHEN ${changed} ${renew}`;
  });
  return `
    CREATE VIRTUAL TABLE IF NOT EXISTS ${name} USING fts5 (words, tokenize = 'trigram', detail = none);
    INSERT INTO mobile_meta (key, value) SELECT '${filledTo(name)}', 0
      WHERE EXISTS (SELECT 1 FROM ${table}) AND NOT EXISTS (SELECT 1 FROM ${name}) ON CONFLICT DO NOTHING;
    CREATE TRIGGER IF NOT EXISTS ${name}_delete AFTER DELETE ON ${table}
      BEGIN DELETE FROM ${name} WHERE rowid = OLD.rowid; END;
    ${triggers.join('')}`;
}

/** Where the device notes the last row that it has filled in; the note is gone once the index is whole. */
const filledTo = (name: string): string => `${name}_filled_to`;

/** The next start on the database makes them all anew. */
export function* dropTextIndexes(database: AppDatabase): Generator<Progress, void, void> {
  const found = database.selectAll<{ name: string }>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND rootpage = 0",
  );
  for (const [done, { name }] of found.entries()) {
    database.execute(`DROP TABLE ${quoted(name)}`);
    deleteMeta(database, filledTo(name));
    yield { done, total: found.length };
  }
}

const rowsPerStep = 1000;

/** Fills the indexes of a store that is older than they are. Until then its searches look through all rows. */
export function* fillTextIndexes(
  database: AppDatabase,
  indexes: readonly TextIndex[],
): Generator<Progress, void, void> {
  for (const { name, table, texts } of indexes) {
    const start = readMeta(database, filledTo(name));
    if (start === null) continue;
    const { total } = database.selectOne(`SELECT max(rowid) AS total FROM ${table}`) as { total: number | null };
    for (let done = Number(start); done < (total ?? 0); done += rowsPerStep) {
      runInTransaction(database, () => {
        database.execute(
          `INSERT OR REPLACE INTO ${name} (rowid, words) SELECT row, words FROM (${texts}) WHERE row > ? AND row <= ?`,
          [done, done + rowsPerStep],
        );
        writeMeta(database, filledTo(name), String(done + rowsPerStep));
      });
      yield { done, total: total ?? 0 };
    }
    deleteMeta(database, filledTo(name));
  }
}

/** Where more rows hold a text, the first of a list are found sooner by reading it in its order. */
const mostRows = 5000;

/**
 * The rows that may contain one of the texts, as a JSON list, so that a search needs to compare only these. Of several words
 * in place of a text each has to be there, wherever it stands. Null when it does better to look through the whole table.
 */
export function rowsWithText(
  database: AppDatabase,
  { name }: TextIndex,
  texts: readonly (string | readonly string[])[],
): string | null {
  if (readMeta(database, filledTo(name)) !== null) return null;
  const lookups = [...new Set(texts)].map((text) => lookup(name, [text].flat()));
  const found = lookups.map(({ sql }) => sql).join(' UNION ALL ');
  const { rows, count } = database.selectOne(
    `SELECT json_group_array(id) AS rows, count(*) AS count FROM (SELECT * FROM (${found}) LIMIT ${mostRows + 1})`,
    lookups.flatMap(({ values }) => values),
  ) as { rows: string; count: number };
  return count > mostRows ? null : rows;
}

function lookup(name: string, words: readonly string[]): { sql: string; values: string[] } {
  const groups = words.flatMap(groupsOfThree).join(' ');
  const others = words.filter((word) => groupsOfThree(word).length === 0).map((word) => `%${word}%`);
  return groups === ''
    ? { sql: `SELECT id FROM ${name}_content WHERE ${others.map(() => 'c0 LIKE ?').join(' AND ')}`, values: others }
    : {
        sql: `SELECT rowid AS id FROM ${name} WHERE ${[`${name} MATCH ?`, ...others.map(() => 'words LIKE ?')].join(' AND ')}`,
        values: [groups, ...others],
      };
}

/** LIKE takes % and _ for any letters, and a NUL ends whatever SQLite reads. */
const groupsOfThree = (word: string): string[] =>
  Array.from(word.matchAll(/(?=([^%_\0]{3}))/gu), ([, letters]) => `"${letters?.replaceAll('"', '""')}"`);
