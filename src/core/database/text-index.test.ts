/*
 * Builds a text index over a table that already has rows, interrupts the filling, changes rows on
 * both sides of the point reached, and then resumes. Searches are checked before and after.
 */
import { expect, test } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import { fillTextIndexes, rowsWithText, type TextIndex, textIndexSchema } from './text-index.ts';

const unitTexts: TextIndex = {
  name: 'unit_texts',
  table: 'units',
  texts: 'SELECT rowid AS row, name AS words FROM units',
  sources: { units: { columns: ['name'], rows: 'NEW.rowid' } },
};

test('a store that is older than its index goes on changing while the index is filled', () => {
  const { database } = openFreshDevice();
  /** Null when the index is of no help. */
  const find = (text: string) => {
    // The index only proposes rows: "karton 00070" holds the groups 000 and 007 of "00007" too, so
    // LIKE has to compare the names themselves.
    const rows = rowsWithText(database, unitTexts, [text]);
    const among = 'rowid IN (SELECT value FROM json_each(?)) AND name LIKE ?';
    return rows && database.selectAll(`SELECT rowid AS row FROM units WHERE ${among}`, [rows, `%${text}%`]);
  };
  database.execute(`
    WITH RECURSIVE numbers AS (SELECT 1 AS n UNION ALL SELECT n + 1 FROM numbers WHERE n < 6000)
    INSERT INTO units (rowid, id, name, code, created_at, updated_at)
      SELECT n, n, printf('karton %05d', n), '', '', '' FROM numbers;
    ${textIndexSchema(unitTexts)}
  `);
  const filling = fillTextIndexes(database, [unitTexts]);
  // Fills rows 1 to 1000 and notes 1000. Rows 7 and 8 are now in the index, 5000 and 5001 are not.
  filling.next();
  expect(find('00042')).toBeNull();
  database.execute(`
    UPDATE units SET name = 'peti' WHERE rowid IN (7, 5000);
    DELETE FROM units WHERE rowid IN (8, 5001);
  `);
  // The app was closed in between.
  database.execute(textIndexSchema(unitTexts));
  // Goes on from the note, in five steps. Row 5000 was already put in by its trigger, which the
  // filling must bear.
  const steps = [...fillTextIndexes(database, [unitTexts])];

  expect(steps.length).toBeGreaterThan(1);
  expect([find('00042'), find('peti'), find('00007'), find('05001')]).toEqual([
    [{ row: 42 }],
    [{ row: 7 }, { row: 5000 }],
    [],
    [],
  ]);
  // What nearly every row holds is found sooner without it.
  expect(find('karton')).toBeNull();
});
