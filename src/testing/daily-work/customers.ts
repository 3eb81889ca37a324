/*
 * Random steps on customer records: creating, importing, editing and merging them, and changing
 * their balance and points. Apart from the two that add a customer, the steps pick one whose
 * `merged_into` is null, so a record that was merged away is not used again. They fail with a
 * not-found error while there is no such customer.
 */
import { uuidV7 } from '../../core/ids.ts';
import { oneOf } from '../seeded-random.ts';
import { importFile } from '../test-imports.ts';
import { some, thousands, type Work } from './work.ts';

/** Customers, and what they have here. */
export const customersWork: readonly Work[] = [
  function writeCustomerDown({ call }, random) {
    // So few numbers that people are written down twice, and merged.
    return call.customers.createCustomer({ name: `Bu ${random(100)}`, phone: `08123456${10 + random(9)}` });
  },
  function importCustomer(store, random) {
    // The fields must stand in the order of the header below, as in `Bu 7;0812345612;3;2000;1000`.
    // The phone numbers come from the same nine, ending in 10 to 18, as those typed by hand.
    const row = `Bu ${random(100)};08123456${10 + random(9)};${random(9)};${thousands(random, 3)};${thousands(random, 3)}`;
    return importFile(store, 'customers', `nama;telepon;poin;deposit;piutang\n${row}\n`);
  },
  function changeCustomer(store, random) {
    const { id, name, phone, notes } = some(store, random, 'customers', 'merged_into IS NULL');
    const change = oneOf(random, [
      { name: `Bu ${random(100)}` },
      { phone: `08123456${10 + random(9)}` },
      { notes: `${random(9)}` },
    ]);
    // The change is spread last, so it replaces one of the three known fields and the other two
    // are sent unchanged.
    return store.call.customers.updateCustomer(id, { name, phone, notes, ...change });
  },
  function mergeCustomers(store, random) {
    const [main, double] = [1, 2].map(() => some(store, random, 'customers', 'merged_into IS NULL').id);
    return store.call.customers.mergeWhenOnline(String(main), String(double));
  },
  function topUpBalance(store, random) {
    const customerId = some(store, random, 'customers', 'merged_into IS NULL').id;
    const request = { customerId, number: uuidV7(), method: 'CASH', productId: null, amount: thousands(random, 50) };
    return store.call.customers.topUpCustomerCredit(request);
  },
  function tradePoints(store, random) {
    const { id, points } = some(store, random, 'customers', 'merged_into IS NULL');
    // Asks for 1 up to all of the points: with 40 points, 1 to 40. `Math.max` keeps the range at 1
    // or more, so a customer with 0 points still asks for 1.
    return store.call.customers.redeemPointsToBalance(id, 1 + random(Math.max(1, points)));
  },
];
