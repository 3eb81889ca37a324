/*
 * Provokes real failures in SQLite and checks what `answer` makes of them: it resolves to an error
 * with a code and a message for the user instead of throwing.
 */
import { expect, test } from 'vitest';
import { openFreshDevice } from '../../testing/test-store.ts';
import { answer } from '../worker-protocol.ts';

test('a device without room is told as such, and keeps what it has', async () => {
  const { database } = openFreshDevice();
  database.execute('CREATE TABLE notes (text TEXT)');
  const { page_count: pages } = database.selectOne('PRAGMA page_count') as { page_count: number };
  // The cap stands in for a full disk: the short text still fits, the long one fails with SQLite's
  // code 13.
  database.execute(`PRAGMA max_page_count = ${pages + 2}`);
  const write = (length: number) =>
    answer(() => database.execute('INSERT INTO notes VALUES (?)', ['x'.repeat(length)]));
  await write(10);
  expect(await write(100_000)).toMatchObject({
    error: { code: 'STORAGE_FULL', message: expect.stringMatching(/^Penyimpanan HP penuh/), details: /full/ },
  });
  expect(database.selectAll('SELECT length(text) AS length FROM notes')).toEqual([{ length: 10 }]);
});

test('a document that came before what it rests on can be tried again', async () => {
  const { database } = openFreshDevice();
  // The missing account breaks a foreign key, code 787. Its lowest byte, 19, is not among
  // `refusals`, so only the comparison with the whole code leads to DATA_INCOMPLETE.
  const write = () =>
    database.execute(`INSERT INTO expenses (id, number, at, category, account_id, created_at, updated_at)
      VALUES ('1', '1', '', 'LAINNYA', 'not here yet', '', '')`);
  expect(await answer(write)).toMatchObject({
    error: { code: 'DATA_INCOMPLETE', message: expect.stringMatching(/coba lagi\.$/) },
  });
});
