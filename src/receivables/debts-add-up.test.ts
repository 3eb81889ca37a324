import { expect, test, vi } from 'vitest';
import { accountBalance, accountForPaymentMethod } from '../cash/cash-accounts.ts';
import { listOpenShifts } from '../cash/mode-change.ts';
import { sumOf } from '../core/sum-of.ts';
import { autoMergeCustomers } from '../customers/auto-merge.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addDebtContact, addLinkRequest, addReceivable } from '../testing/test-debts.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

interface Sold extends TestSale {
  /** What the customer still has of the goods, in rupiah as well as in thousandths: each costs 1000. */
  left: number;
  cash: number;
  isReturned: boolean;
}

/** What is left to pay of a debt, and what was paid of it. */
interface Owed {
  phone: string;
  rest: number;
  paid: number;
}

test.each([
  [1, 'NO_SHIFT'],
  [2, 'SHIFT'],
  [3, 'NO_SHIFT'],
  [4, 'SHIFT'],
] as const)('debts, sales, accounts and drawers agree (%i, %s)', async (seed, mode) => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  const store = openWorkshop();
  const { database, call } = store;
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => oneOf(random, values);
  const cashier = store.context.session.userId;
  const takers = [cashier, addStaff(store, 'Dodi', 'ADMIN')];
  const oil = addGoods(store, { name: 'Oli', unitId: unitId(store, 'l'), sellPrice: 1000 });
  const phones = ['081200000001', '081200000002', '081200000003'];
  for (const phone of phones) addDebtContact(store, { customer_id: addCustomer(store, phone, { phone }) });
  if (mode === 'SHIFT') {
    await call.cash.changeCashMode('SHIFT');
    await call.cash.openShift(0);
  }

  // The same shop on paper.
  const accounts = { cash: 0, bank: 0, proved: 0 };
  /** What customers have transferred beyond their debts. */
  let excess = 0;
  const debts = new Map<string, Owed>();
  let sales: Sold[] = [];

  const customerOf = (phone: string) =>
    (database.selectOne('SELECT id FROM customers WHERE phone = ? AND merged_into IS NULL', [phone]) as { id: string })
      .id;

  async function sellOnCredit(): Promise<void> {
    const phone = pick(phones);
    const total = 1000 + random(90_000);
    const cash = pick([0, total, random(total)]);
    const payments = [{ method: 'CASH' as const, amount: cash }];
    const sale = await sell(store, [[oil, total]], { customerId: customerOf(phone), payments });
    accounts.cash += cash;
    sales.push({ ...sale, left: total, cash, isReturned: false });
    const debt = database.selectOne<{ id: string }>('SELECT id FROM receivables WHERE sale_id = ?', [sale.saleId]);
    if (debt) debts.set(debt.id, { phone, rest: total - cash, paid: 0 });
  }

  /** From before the workshop used this app. */
  function bringOldDebt(): void {
    const phone = pick(phones);
    const amount = 1 + random(50_000);
    debts.set(addReceivable(store, customerOf(phone), { amount }), { phone, rest: amount, paid: 0 });
  }

  async function takePayment(): Promise<void> {
    const [receivableId, debt] = pick([...debts].filter(([, { rest }]) => rest > 0)) ?? [];
    if (!receivableId || !debt) return;
    workAs(store, pick(takers));
    const method = pick(['CASH', 'CASH', 'TRANSFER'] as const);
    const amount = pick([debt.rest, 1 + random(debt.rest)]);
    const payment = { receivableId, amount, method, note: '' };
    expect(await call.receivables.payReceivable(payment)).toMatchObject({ remaining: debt.rest - amount });
    accounts[method === 'CASH' ? 'cash' : 'bank'] += amount;
    payOff(debt, amount);
  }

  function payOff(debt: Owed, amount: number): void {
    debt.rest -= amount;
    debt.paid += amount;
  }

  async function acceptProof(): Promise<void> {
    const phone = pick(phones);
    const owed = [...debts.values()].filter((debt) => debt.phone === phone && debt.rest > 0);
    const total = sumOf(owed.map(({ rest }) => rest));
    if (total === 0) return;
    const contact = database.selectOne<{ id: string }>('SELECT id FROM utang_contacts WHERE customer_id = ?', [
      customerOf(phone),
    ]);
    let left = pick([total, 1 + random(total), total + 1 + random(2000)]);
    const proof = addLinkRequest(store, contact?.id ?? null, 'PROOF', { amount: left });
    const isTooMuch = left > total;
    const rest = await call.receivables.decideTransferProof(proof, true, '', isTooMuch);
    expect(rest).toBe(isTooMuch ? 0 : total - left);
    excess += Math.max(0, left - total);
    accounts.proved += left;
    // Debts came in the order of their time.
    for (const debt of owed) {
      const part = Math.min(left, debt.rest);
      payOff(debt, part);
      left -= part;
    }
  }

  async function takeGoodsBack(): Promise<void> {
    const sale = pick(sales.filter(({ left }) => left > 0));
    if (!sale) return;
    const amount = pick([sale.left, 1 + random(sale.left)]);
    const { receivableCredit } = await takeBack(store, sale, { 0: amount });
    const debt = debtOf(sale);
    expect(receivableCredit).toBe(Math.min(amount, debt?.rest ?? 0));
    if (debt) debt.rest -= receivableCredit;
    accounts.cash -= amount - receivableCredit;
    sale.left -= amount;
    sale.isReturned = true;
  }

  const debtOf = ({ saleId }: Sold): Owed | undefined => {
    const debt = database.selectOne<{ id: string }>('SELECT id FROM receivables WHERE sale_id = ?', [saleId]);
    return debt ? debts.get(debt.id) : undefined;
  };

  async function cancelSale(): Promise<void> {
    const sale = pick(sales.filter(({ isReturned }) => !isReturned));
    if (!sale) return;
    const debt = debtOf(sale);
    const isOpen = database.selectOne(
      "SELECT 1 FROM sales s JOIN shifts sh ON sh.id = s.shift_id WHERE s.id = ? AND sh.status = 'OPEN'",
      [sale.saleId],
    );
    const voiding = call.sales.voidSale(sale.saleId, 'Salah input');
    if (!isOpen || debt?.paid) return expect(voiding).rejects.toThrow(isOpen ? 'sudah ada pembayaran' : 'Void hanya');
    await voiding;
    accounts.cash -= sale.cash;
    if (debt) debt.rest = 0;
    sales = sales.filter((other) => other !== sale);
  }

  /** Somebody is written down again, on a device that didn't know them. */
  function mergeCustomers(): void {
    const phone = pick(phones);
    const created_at = pick(['2025-01-01', '2027-01-01']);
    const again = addCustomer(store, `${phone} lagi`, { phone, created_at });
    debts.set(addReceivable(store, again, { amount: 500 }), { phone, rest: 500, paid: 0 });
    autoMergeCustomers(database, { full: true });
  }

  async function expectAllAgree(): Promise<void> {
    const balance = (method: string) => accountBalance(database, accountForPaymentMethod(database, method));
    const proved = accounts.proved > 0 ? accountBalance(database, 'utang-bank') : 0;
    expect({ cash: balance('CASH'), bank: balance('TRANSFER'), proved }).toEqual(accounts);
    const inDrawer =
      mode === 'SHIFT' ? listOpenShifts(database)[0]?.expectedCash : (await call.cash.loadDrawerToday()).cashInDrawer;
    expect(inDrawer).toBe(accounts.cash);

    const open = [...debts.values()].filter(({ rest }) => rest > 0);
    const search = { tab: 'OPEN', search: '', branch: null, limit: 1000 } as const;
    const { receivables, totalOutstanding, openCount } = await call.receivables.listReceivables(search);
    expect([openCount, totalOutstanding]).toEqual([open.length, sumOf(open.map(({ rest }) => rest))]);
    for (const { id, amount, paidAmount, customerId } of receivables) {
      const { phone, ...owed } = debts.get(id) as Owed;
      expect({ rest: amount - paidAmount, paid: paidAmount }).toEqual(owed);
      expect(customerId).toBe(customerOf(phone));
    }
    const unexplained = database.selectAll(
      `SELECT 'sale' AS what, s.id FROM sales s JOIN receivables r ON r.sale_id = s.id
       WHERE s.status = 'COMPLETED' AND s.due_amount <> max(0, r.amount - r.paid_amount)
       UNION ALL SELECT 'payments', r.id FROM receivables r
       WHERE paid_amount <> (SELECT coalesce(sum(amount), 0) FROM receivable_payments WHERE receivable_id = r.id)`,
    );
    expect(unexplained).toEqual([]);
    expect(database.selectOne('SELECT coalesce(sum(amount), 0) AS sum FROM customer_credits')).toEqual({ sum: excess });
  }

  const often = [sellOnCredit, sellOnCredit, takePayment, takePayment, takePayment];
  const actions = [...often, bringOldDebt, acceptProof, takeGoodsBack, cancelSale, mergeCustomers];
  for (let step = 0; step < 250; step++) {
    vi.setSystemTime(Date.now() + 1 + random(3 * 60 * 60_000));
    workAs(store, cashier);
    await pick(actions)();
    await expectAllAgree();
  }
});
