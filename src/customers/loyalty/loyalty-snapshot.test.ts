import { expect, test } from 'vitest';
import { writeSetting } from '../../core/settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { loyaltySnapshot } from './loyalty-snapshot.ts';

test.each([
  [{ amount: 99_999, tier: 'GOLD', enabled: true }, 12],
  [{ amount: 99_999, tier: null, enabled: true }, 9],
  [{ amount: 49_999, tier: 'GOLD', enabled: true }, 0],
  [{ amount: 99_999, tier: 'GOLD', enabled: false }, 0],
])('%j earns %i points', ({ amount, tier, enabled }, points) => {
  const store = openWorkshop();
  writeSetting(store.database, 'loyalty', { enabled, minSpend: 50_000 });
  const ani = addCustomer(store, 'Ani', { tier });
  expect(loyaltySnapshot(store.database, ani, amount)).toMatchObject({ enabled, customer: { earnPreview: points } });
});
