import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { listOf } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { isModuleOn, readSetting } from '../../core/settings.ts';
import { creditLimitStatus } from '../credit-limit.ts';
import { getLiveCustomer } from '../customer-view.ts';
import { resolveMergedCustomer } from '../merged-customers.ts';
import { customerCreditBalance } from '../store-credit.ts';

const rupiah = v.pipe(v.number(), v.safeInteger());

const presetShape = v.object({
  id: v.string(),
  name: v.string(),
  /** What the customer gets, in Rupiah. */
  value: rupiah,
  /** What the customer pays for it. */
  price: rupiah,
  /** Only a stored false takes it out of sale. */
  active: v.fallback(v.boolean(), true),
});

export type TopupPreset = v.InferOutput<typeof presetShape>;

const presetsShape = v.object({ products: v.fallback(listOf(presetShape), []) });

/** The amounts that the store offers, some with a bonus. */
export const topupPresets = (database: AppDatabase): TopupPreset[] =>
  readSetting(database, 'credit.topups', presetsShape).products;

export interface TopupForm {
  customerName: string;
  balance: number;
  /** What the customer owes, if the store keeps debts: a top-up doesn't pay it. */
  owed: number;
  /** Those on offer. */
  presets: TopupPreset[];
}

export function loadTopupForm(context: RequestContext, customerId: string): TopupForm {
  const { database } = context;
  const { name: customerName } = getLiveCustomer(database, customerId);
  return {
    customerName,
    balance: customerCreditBalance(database, customerId),
    owed: isModuleOn(database, 'finance')
      ? creditLimitStatus(context, resolveMergedCustomer(database, customerId)).outstanding
      : 0,
    presets: topupPresets(database).filter(({ active }) => active),
  };
}
