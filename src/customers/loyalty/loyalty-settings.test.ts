import { expect, test } from 'vitest';
import { writeSetting } from '../../core/settings.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { isLoyaltyEnabled, loadLoyaltySettings } from './loyalty-settings.ts';

const { database } = openWorkshop();
const defaults = loadLoyaltySettings(database);

function load(stored: unknown) {
  writeSetting(database, 'loyalty', stored);
  return loadLoyaltySettings(database);
}

test('a store that only switches the programme on gets our rules and tiers', () => {
  expect(load({ enabled: true })).toEqual({ ...defaults, enabled: true });
  expect(defaults.tiers.map(({ code, minSpendYear, multiplierBps }) => [code, minSpendYear, multiplierBps])).toEqual([
    ['SILVER', 0, 10_000],
    ['GOLD', 5_000_000, 12_500],
    ['PLATINUM', 15_000_000, 15_000],
  ]);
});

test.each([
  ['a switch that is no truth value', { enabled: 'yes' }],
  ['no price for a point', { enabled: true, earnPerRupiah: 0 }],
  ['expiry in the past', { enabled: true, expiryMonths: -1 }],
  ['half a point', { enabled: true, minRedeem: 1.5 }],
  ['tiers that are no list', { enabled: true, tiers: {} }],
  ['a tier without a name', { enabled: true, tiers: [{ key: 'VIP', minSpendYear: 0, multiplierBps: 10_000 }] }],
  ['a list', []],
])('%s switches the whole programme off', (_, stored) => {
  expect(load(stored)).toEqual(defaults);
  expect(isLoyaltyEnabled(database)).toBe(false);
});

test('tiers are read with their birthday reward, and a damaged reward costs only itself', () => {
  const tier = { name: ' VIP ', minSpendYear: 100, multiplierBps: 20_000 };
  const { tiers } = load({
    enabled: true,
    tiers: [
      { ...tier, key: ' vip  gold ', birthdayVoucher: { kind: 'PERCENT', value: 1000, maxDiscount: 20_000 } },
      { ...tier, key: 'basic', birthdayPoints: 5, birthdayVoucher: { kind: 'FREE', value: 1000 } },
    ],
  });
  expect(tiers).toMatchObject([
    {
      code: 'VIP_GOLD',
      name: 'VIP',
      birthdayVoucher: { kind: 'PERCENT', value: 1000, minSpend: 0, validDays: 30, maxDiscount: 20_000 },
    },
    { code: 'BASIC', birthdayPoints: 5, birthdayVoucher: null },
  ]);
});
