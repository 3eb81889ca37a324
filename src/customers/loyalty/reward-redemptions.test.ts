import { expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import type { RowChange } from '../../core/schema/contract.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addLoyaltyPoints } from './loyalty-points.ts';
import { createRewardRedemption, type LoyaltyReward, rewardBlocker } from './reward-redemptions.ts';

test.each<[RowChange<'loyalty_rewards'>, string | undefined]>([
  [{ active: false }, 'Hadiah tidak aktif'],
  [{ starts_at: '2026-05-10' }, 'Hadiah di luar periode penukaran'],
  [{ starts_at: '2026-05-09', ends_at: '2026-05-09' }, undefined],
  [{ ends_at: '2026-05-09T16:00:00Z' }, 'Hadiah di luar periode penukaran'],
  [{ ends_at: 'soon' }, undefined],
  [{ tier_keys_json: '["GOLD","VIP"]' }, 'Hadiah khusus tier GOLD, VIP'],
  [{ tier_keys_json: '["SILVER"]' }, undefined],
  [{ points_cost: 21 }, 'Poin tidak cukup (butuh 62, sisa 60)'],
  [{ per_member_limit: 2 }, 'Batas penukaran 2× per member sudah tercapai'],
  [{ stock: 6, per_member_limit: 3 }, undefined],
  [{ stock: 5 }, 'Stok hadiah tersisa 1'],
  [{ stock: 4 }, 'Stok hadiah habis'],
])('two more units of a reward with %j: %s', (change, text) => {
  const store = openWorkshop();
  const { database, context } = store;
  const reward = { id: 'r', name: 'Topi', type: 'MERCHANDISE', points_cost: 20, created_at: '', updated_at: '' };
  insertRow(database, 'loyalty_rewards', { ...reward, ...change });
  const stored = database.selectOne<LoyaltyReward>('SELECT * FROM loyalty_rewards') as LoyaltyReward;
  const redeem = (customerId: string, units: number) =>
    createRewardRedemption(context, {
      reward: { ...stored, points_cost: 20 },
      customerId,
      units,
      channel: 'DESK',
      at: '',
    });
  const budi = addCustomer(store, 'Budi');
  addLoyaltyPoints(context, { customerId: budi, points: 80, kind: 'ADJUST', refType: 'import_opening', note: '' });
  const double = addCustomer(store, 'Pak Budi', { merged_into: budi });
  expect(redeem(double, 1)).toMatchObject({ points: 20, pointsLeft: 60 });
  redeem(addCustomer(store, 'Citra'), 3);

  // The last minute of the ninth of May in Jakarta.
  const at = new Date('2026-05-09T16:59:59Z');
  expect(rewardBlocker(database, stored, { id: budi, tier: 'SILVER' }, 2, at, 20)?.text).toBe(text);
});
