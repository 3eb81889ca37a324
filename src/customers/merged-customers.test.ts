import { expect, test } from 'vitest';
import { addCustomer } from '../testing/test-customers.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { resolveMergedCustomer } from './merged-customers.ts';

test.each([
  ['a chain of four merges leads to its end', { a: 'b', b: 'c', c: 'd', d: 'e', e: null }, 'e'],
  ['a longer chain is not followed', { a: 'b', b: 'c', c: 'd', d: 'e', e: 'f', f: null }, 'a'],
  ['a circle leads nowhere', { a: 'b', b: 'a' }, 'a'],
])('%s', (_, links, survivor) => {
  const store = openWorkshop();
  for (const [id, merged_into] of Object.entries(links)) addCustomer(store, id, { id, merged_into });
  expect(resolveMergedCustomer(store.database, 'a')).toBe(survivor);
});
