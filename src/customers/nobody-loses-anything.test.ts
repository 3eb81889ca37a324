import { expect, test, vi } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { autoMergeCustomers } from './auto-merge.ts';
import { loyaltyPointsBalance } from './loyalty/loyalty-points.ts';
import { customerCreditBalance } from './store-credit.ts';

/** Somebody with all the records that turned out to be theirs; the first one goes on. */
interface Person {
  records: string[];
  credit: number;
  points: number;
}

interface Purchase {
  sale: TestSale;
  person: Person;
  credit: number;
  earned: number;
}

test.each([1, 2, 3, 4])('whatever is merged, everybody keeps their balance and points (%i)', async (seed) => {
  // A sale can't be voided on the next day.
  vi.setSystemTime('2026-03-05T02:00:00Z');
  const store = openWorkshop();
  const { database, call } = store;
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => values[random(values.length)] as Value;
  writeSetting(database, 'cash', { mode: 'NO_SHIFT' });
  writeSetting(database, 'loyalty', { enabled: true, earnPerRupiah: 1_000, redeemValue: 100, tiers: [] });
  writeSetting(database, 'credit.topups', { products: [{ id: 'plus', name: 'Plus', price: 95_000, value: 100_000 }] });
  const bolt = addGoods(store, { name: 'Baut', sellPrice: 1_000 });

  let people: Person[] = [];
  let purchases: Purchase[] = [];
  let made = 0;
  const arrive = (phone: string | null = null) => {
    made += 1;
    const person = { records: [addCustomer(store, `Orang ${made}`, { phone })], credit: 0, points: 0 };
    people.push(person);
    return person;
  };
  /** Money and points follow by themselves; only the model has to be told. */
  const becomeOne = (main: Person, merged: Person) => {
    main.records.push(...merged.records);
    main.credit += merged.credit;
    main.points += merged.points;
    people = people.filter((person) => person !== merged);
    purchases = purchases.map((purchase) => (purchase.person === merged ? { ...purchase, person: main } : purchase));
  };

  async function topUp(): Promise<void> {
    const person = pick(people);
    const amount = 1_000 * (1 + random(90));
    const productId = pick([null, 'plus']);
    const request = {
      customerId: pick(person.records),
      number: `topup-number-${made++}`,
      method: pick(['CASH', 'TRANSFER']),
    };
    await call.customers.topUpCustomerCredit({ ...request, productId, amount });
    person.credit += productId ? 100_000 : amount;
  }

  async function buy(): Promise<void> {
    const person = pick(people);
    const total = 1_000 * (1 + random(200));
    const credit = Math.min(total, person.credit, pick([0, 50_000, total]));
    const payments = [
      { method: 'STORE_CREDIT', amount: credit } as const,
      { method: 'CASH', amount: total - credit } as const,
    ].filter(({ amount }) => amount > 0);
    const sale = await sell(store, [[bolt, total]], { customerId: pick(person.records), payments });
    const earned = Math.floor((total - credit) / 1_000);
    person.credit -= credit;
    person.points += earned;
    purchases.push({ sale, person, credit, earned });
  }

  async function bringBack(): Promise<void> {
    const purchase = purchases.pop();
    if (!purchase) return;
    const { sale, person, credit, earned } = purchase;
    const goesToBalance = random(2) === 0;
    if (random(2) === 0) {
      await call.sales.voidSale(sale.saleId, 'Salah input');
      person.credit += credit;
    } else {
      await takeBack(store, sale, { 0: sale.grandTotal }, { method: goesToBalance ? 'STORE_CREDIT' : 'CASH' });
      if (goesToBalance) person.credit += sale.grandTotal;
    }
    person.points -= earned;
  }

  async function redeem(): Promise<void> {
    const person = pick(people);
    const points = 10 + random(150);
    const redeeming = call.customers.redeemPointsToBalance(pick(person.records), points);
    if (points > person.points) return expect(redeeming).rejects.toMatchObject({ code: 'INSUFFICIENT_POINTS' });
    await redeeming;
    person.points -= points;
    person.credit += 100 * points;
  }

  async function mergeByHand(): Promise<void> {
    const [main, merged] = [pick(people), pick(people)];
    if (main === merged) return;
    await call.customers.mergeWhenOnline(main.records[0] as string, merged.records[0] as string);
    becomeOne(main, merged);
  }

  async function mergeByPhone(): Promise<void> {
    const phone = `0812${100_000 + made}`;
    const [older, younger] = [arrive(phone), arrive(phone)];
    await topUp();
    autoMergeCustomers(database, { full: true });
    becomeOne(older, younger);
  }

  for (let count = 0; count < 4; count++) arrive();
  const actions = [topUp, topUp, buy, buy, buy, bringBack, redeem, redeem, mergeByHand, mergeByPhone];
  for (let step = 0; step < 150; step++) {
    vi.setSystemTime(Date.now() + 1 + random(60_000));
    await pick(actions)();
    for (const { records, credit, points } of people) {
      for (const id of records) {
        expect([customerCreditBalance(database, id), loyaltyPointsBalance(database, id)]).toEqual([credit, points]);
      }
      const shown = await call.customers.loadCustomerDetail(records[0] as string);
      expect(shown).toMatchObject({ customer: { credit }, member: { points } });
    }
  }
});
