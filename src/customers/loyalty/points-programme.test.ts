import * as v from 'valibot';
import { expect, test } from 'vitest';
import { readSetting, writeSetting } from '../../core/settings.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import type { LoyaltySettings } from './loyalty-settings.ts';

const stored = {
  enabled: true,
  laterRule: 1,
  tiers: [
    {
      key: 'GOLD',
      name: 'Gold',
      minSpendYear: 1,
      multiplierBps: 10_000,
      birthdayVoucher: { kind: 'PERCENT', value: 1_000, maxDiscount: 20_000 },
    },
    { key: 'SILVER', name: 'Silver', minSpendYear: 0, multiplierBps: 10_000, laterGift: 1 },
  ],
};

test('a change of the programme leaves alone what its page doesn’t show', async () => {
  const { call, database } = openWorkshop();
  writeSetting(database, 'loyalty', stored);
  const { tiers } = await call.customers.loadPointsProgramme();
  await call.customers.savePointsProgramme({ redeemValue: 50, tiers });
  const rules = readSetting(database, 'loyalty', v.looseObject({}));
  expect(rules).toMatchObject({ ...stored, redeemValue: 50, tiers: stored.tiers.toReversed() });
});

test('what would switch the programme off, or give it away, is refused', async () => {
  const { call } = openWorkshop();
  const { customers } = call;
  const { tiers } = await customers.loadPointsProgramme();
  const gold = (change: object): Partial<LoyaltySettings> => ({
    tiers: tiers.map((tier) => (tier.code === 'GOLD' ? { ...tier, ...change } : tier)),
  });
  const refused: [string, Partial<LoyaltySettings>][] = [
    ['earnPerRupiah', { earnPerRupiah: 0 }],
    ['redeemValue', { redeemValue: 1_001 }],
    ['minRedeem', { minRedeem: 1.5 }],
    ['minRedeem', { minRedeem: 1e20 }],
    ['expiryMonths', { expiryMonths: 121 }],
    ['minSpendYear', gold({ minSpendYear: 0 })],
    ['multiplier', gold({ multiplierBps: 50_001 })],
    ['discount', gold({ discountBps: 5_001 })],
    ['birthdayPoints', gold({ birthdayPoints: Number.NaN })],
  ];
  for (const [field, change] of refused) {
    await expect(customers.savePointsProgramme({ enabled: true, ...change }), field).rejects.toMatchObject({ field });
  }
  await customers.savePointsProgramme({ enabled: true, redeemValue: 1_000 });
  expect(await customers.loadPointsProgramme()).toMatchObject({ enabled: true, redeemValue: 1_000 });
});
