import { expect, test } from 'vitest';
import { pullRow } from '../testing/pulled-rows.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('whatever a sync changes, each account has the sum of its entries', () => {
  const { database } = openWorkshop();
  const random = seededRandom(1);
  const stamps = { created_at: '', updated_at: '' };
  // Entries may come before their account.
  database.execute('PRAGMA foreign_keys = OFF');
  for (let change = 0; change < 300; change++) {
    const id = oneOf(random, ['bank', 'drawer']);
    if (random(9) === 0) pullRow(database, random, 'cash_accounts', { id, name: id, type: 'BANK', ...stamps });
    pullRow(database, random, 'account_transactions', {
      id: `${random(40)}`,
      account_id: id,
      at: '',
      direction: oneOf(random, ['IN', 'OUT']),
      amount: random(1000),
      category: 'SALE',
      created_at: '',
    });
    const sums = database.selectAll(
      `SELECT s.amount AS kept, (
         SELECT total(iif(direction = 'IN', amount, -amount)) FROM account_transactions WHERE account_id = a.id) AS counted
       FROM cash_accounts a LEFT JOIN account_sums s ON s.account_id = a.id`,
    );
    expect(sums.map(({ kept }) => kept)).toEqual(sums.map(({ counted }) => counted));
  }
});
