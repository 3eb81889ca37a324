import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { listOf } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { readSetting } from '../../core/settings.ts';
import { getLiveCustomer } from '../customer-view.ts';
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
  /** Those on offer. */
  presets: TopupPreset[];
}

export const loadTopupForm = ({ database }: RequestContext, customerId: string): TopupForm => ({
  customerName: getLiveCustomer(database, customerId).name,
  balance: customerCreditBalance(database, customerId),
  presets: topupPresets(database).filter(({ active }) => active),
});
