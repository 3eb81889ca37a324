import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { hasRow } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { ymdText } from '../../core/dates.ts';
import { stableTextId } from '../../core/ids.ts';
import type { LongWork } from '../../core/long-work.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { isoUtc } from '../../core/time.ts';
import { mergedCustomerIds } from '../merged-customers.ts';
import { addLoyaltyPoints } from './loyalty-points.ts';
import type { LoyaltySettings, LoyaltyTier } from './loyalty-settings.ts';
import { createLoyaltyVoucher, voucherCode } from './loyalty-vouchers.ts';

/** Gives members what their tier promises for a birthday, within the week that begins with it, and once a year. */
export function* giveBirthdayRewards(context: RequestContext, { tiers }: LoyaltySettings, now: Date): LongWork<void> {
  const { database } = context;
  const generous = new Map(
    tiers
      .filter(({ birthdayPoints, birthdayVoucher }) => birthdayPoints > 0 || birthdayVoucher)
      .map((tier) => [tier.code, tier]),
  );
  if (generous.size === 0) return;
  const birthdays = birthdaysOfTheWeek(now);
  const members = database.selectAll<{ id: string; tier: string; birthday: string }>(
    `SELECT id, tier, substr(birth_date, 6) AS birthday FROM customers
     WHERE deleted_at IS NULL AND merged_into IS NULL AND substr(birth_date, 6) IN (SELECT value FROM json_each(?))
       AND tier IN (SELECT value FROM json_each(?))`,
    [JSON.stringify([...birthdays.keys()]), JSON.stringify([...generous.keys()])],
  );
  for (const [index, { id, tier, birthday }] of members.entries()) {
    const year = birthdays.get(birthday) as number;
    runInTransaction(database, () => reward(context, id, generous.get(tier) as LoyaltyTier, year, now));
    yield { done: index + 1, total: members.length };
  }
}

/** The ids and the code are the same on every device, so that nobody is rewarded by two of them. */
function reward(context: RequestContext, customerId: string, tier: LoyaltyTier, year: number, now: Date): void {
  const { database } = context;
  const keys = mergedCustomerIds(database, customerId).map((id) => `birthday:${id}:${year}`);
  // Who was merged since may have had it under the other record.
  const isGiven = (key: string) =>
    hasRow(database, 'loyalty_ledger', stableTextId(key)) ||
    hasRow(database, 'loyalty_vouchers', stableTextId(`${key}:voucher`));
  const key = keys.find(isGiven) ?? `birthday:${customerId}:${year}`;
  const pointsId = stableTextId(key);
  const voucherId = stableTextId(`${key}:voucher`);
  if (tier.birthdayPoints > 0 && !hasRow(database, 'loyalty_ledger', pointsId)) {
    addLoyaltyPoints(context, {
      id: pointsId,
      customerId,
      points: tier.birthdayPoints,
      kind: 'EARN',
      refType: 'birthday_bonus',
      refId: String(year),
      note: `Bonus ulang tahun ${year} (${tier.name})`,
      at: isoUtc(now),
    });
  }
  if (tier.birthdayVoucher && !hasRow(database, 'loyalty_vouchers', voucherId)) {
    createLoyaltyVoucher(database, {
      id: voucherId,
      code: voucherCode('B', sha256(utf8ToBytes(`voucher:${key}`)).slice(0, 7)),
      customerId,
      source: 'BIRTHDAY',
      template: tier.birthdayVoucher,
      from: now,
      note: `Voucher ulang tahun ${year}`,
    });
  }
}

/** The birthdays that are less than a week ago, as "05-31", each with the year in which it was. */
export function birthdaysOfTheWeek(now: Date): Map<string, number> {
  const birthdays = new Map<string, number>();
  for (let daysAgo = 0; daysAgo < 7; daysAgo++) {
    const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo);
    const year = day.getFullYear();
    const birthday = ymdText(day).slice(5);
    birthdays.set(birthday, year);
    // Who was born on 29 February has the day before in other years.
    const isLeapYear = new Date(year, 1, 29).getMonth() === 1;
    if (birthday === '02-28' && !isLeapYear) birthdays.set('02-29', year);
  }
  return birthdays;
}
