import { expect, test } from 'vitest';
import { addCustomer } from '../../testing/test-customers.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { takePayment } from '../../testing/test-takings.ts';
import { loadLoyaltySettings } from './loyalty-settings.ts';
import { setCustomerTier } from './member-tier.ts';

test("a member's tier follows the last 365 days, under whichever record they bought", () => {
  const store = openWorkshop();
  const { database } = store;
  const budi = addCustomer(store, 'Budi', { tier: 'OLD' });
  const double = addCustomer(store, 'Pak Budi', { merged_into: budi });
  const buy = (amount: number, at: string, change = {}) => {
    const saleId = takePayment(store, { TRANSFER: amount }, change);
    database.execute('UPDATE sales SET customer_id = coalesce(customer_id, ?), at = ? WHERE id = ?', [
      budi,
      at,
      saleId,
    ]);
  };
  buy(15_000_000, '2025-05-09T02:59:59.999Z');
  buy(2_000_000, '2025-05-09T03:00:00.000Z');
  buy(9_000_000, '2026-05-01T03:00:00.000Z', { status: 'VOIDED' });
  buy(2_999_999, '2026-05-01T03:00:00.000Z', { customer_id: double });
  const settings = loadLoyaltySettings(database);
  const tierNow = (tiers = settings.tiers) => {
    const tier = setCustomerTier(database, budi, { ...settings, tiers }, new Date('2026-05-09T03:00:00Z'));
    expect(database.selectOne('SELECT tier FROM customers WHERE id = ?', [budi])).toEqual({ tier: tier?.code ?? null });
    return tier?.code;
  };

  expect(tierNow()).toBe('SILVER');
  buy(1, '2026-05-02T03:00:00.000Z');
  expect(tierNow()).toBe('GOLD');
  const [silver, gold] = settings.tiers as [(typeof settings.tiers)[0], (typeof settings.tiers)[0]];
  expect(tierNow([gold, { ...gold, code: 'TWIN' }, silver])).toBe('TWIN');
  expect(tierNow([])).toBeUndefined();
});
