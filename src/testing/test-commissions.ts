import type { CommissionRuleInput } from '../commissions/commission-rules.ts';
import { sell } from './test-sales.ts';
import type { TestStore } from './test-store.ts';

/** One tenth of everything for everybody, unless the change says otherwise. */
export const commissionRule = (change: Partial<CommissionRuleInput> = {}): CommissionRuleInput => ({
  staffUserId: null,
  scope: 'ALL',
  targetId: null,
  type: 'PERCENT',
  value: 1000,
  active: true,
  ...change,
});

/** Sells one of each, all of it done by one person. */
export const sellWorkOf = (store: TestStore, staffUserId: string, ...variantIds: string[]) =>
  sell(
    store,
    variantIds.map((id) => [id, 1000]),
    { lines: variantIds.map((variantId, index) => ({ key: `${index}`, variantId, qtyMilli: 1000, staffUserId })) },
  );
