import { expect, test, vi } from 'vitest';
import { currentLocationId } from '../core/location.ts';
import { customPeriod } from '../core/periods.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { payReceivable } from '../receivables/receivable-payments.ts';
import { seededRandom } from '../testing/seeded-random.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addReceivable } from '../testing/test-debts.ts';
import { payExpense } from '../testing/test-expenses.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { payBack } from '../testing/test-takings.ts';
import { accountBalance, accountForPaymentMethod, ensureOutletDrawerAccount } from './cash-accounts.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { autoDrawerChain, cashAtChainEnd } from './drawer-chain.ts';
import { keepDrawerCheckpoints } from './drawer-checkpoints.ts';
import { listOpenShifts } from './mode-change.ts';
import { openDrawerOf } from './shifts.ts';

test.each([1, 2, 3, 4, 5])('weeks with shifts and without lose and double no money (%i)', async (seed) => {
  vi.setSystemTime('2026-01-05T01:00:00Z');
  const store = openWorkshop();
  const { database, call } = store;
  const customer = addCustomer(store, 'Tono');
  const bolt = addGoods(store, { name: 'Baut', sellPrice: 1000 });
  const owner = store.context.session.userId;
  const people = [owner, addStaff(store, 'Budi', 'CASHIER'), addStaff(store, 'Cici', 'CASHIER')];
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => values[random(values.length)] as Value;
  const someAmount = () => (1 + random(50)) * 1000;
  const usesShifts = () => cashRecordingMode(database) === 'SHIFT';

  // The same shop in banknotes: the outlet's box, the drawers of cashiers with a shift, and what people took home
  // between two shifts, less what they brought along. Beside it lies change that nobody told the books of.
  let box = 0;
  let isBoxInUse = false;
  const drawers = new Map<string, number>();
  const untold = new Map<string | null, number>();
  let atHome = 0;
  let inBank = 0;
  let inCompanyCash = 0;
  const sales: { id: string; shiftOf: string | null; cash: number }[] = [];
  const expenses: { id: string; amount: number; isFromBank: boolean }[] = [];
  const main = currentLocationId(database);
  const drawerAccount = ensureOutletDrawerAccount(database, main);
  const bankAccount = accountForPaymentMethod(database, 'TRANSFER');
  /** The part of each sale that is not paid in cash. */
  const transfer = 1000;

  // Another outlet was closed with money in its drawer.
  const closed = addOutlet(store, 'Cimahi', { code: 'CMH' });
  const closedAccount = ensureOutletDrawerAccount(database, closed);
  const workAt = async (outlet: string) => {
    await call.store.moveDeviceOutlet(outlet);
    workAs(store, owner);
  };
  await workAt(closed);
  const salesThere: TestSale[] = [];
  for (let count = 0; count < 5; count++) salesThere.push(await sell(store, [[bolt, 20_000]]));
  let inClosed = 100_000;
  await workAt(main);
  await call.store.setOutletActive(closed, false, true);

  const wholeBook = () => ({
    period: customPeriod(new Date(2026, 0, 1), new Date()),
    branch: null,
    accountId: null,
    userId: null,
    direction: null,
    order: 'NEWEST' as const,
  });

  let user = owner;
  const cashAtHand = () => drawers.get(user) ?? box;
  /** What somebody finds there; some counts are out by 1,000. */
  function countOf(drawer: string | null): number {
    const cash = (drawer === null ? box : (drawers.get(drawer) as number)) + (untold.get(drawer) ?? 0);
    untold.delete(drawer);
    return Math.max(0, cash + pick([0, 0, 0, -1000, 1000]));
  }

  const ownShift = () => (drawers.has(user) ? user : null);
  function move(amount: number, shiftOf = ownShift()): void {
    if (shiftOf !== null) drawers.set(shiftOf, (drawers.get(shiftOf) as number) + amount);
    else {
      box += amount;
      isBoxInUse = true;
    }
  }

  /** The drawer from which somebody pays: an own one, the box (null), or the fullest of the cashiers on duty. */
  function drawerOf(person: string): string | null | undefined {
    if (drawers.has(person)) return person;
    return usesShifts() ? [...drawers].sort(([, a], [, b]) => b - a)[0]?.[0] : null;
  }

  /** Where nobody has a drawer, the money is in somebody's pocket. */
  function moveFrom(drawer: string | null | undefined, amount: number): void {
    if (drawer === undefined) atHome += amount;
    else move(amount, drawer);
  }

  /** Pays from the account of the drawer. The owner alone can take what the books don't know of. */
  async function payFromDrawer(amount: number, pay: () => Promise<unknown>): Promise<boolean> {
    const drawer = drawerOf(user);
    const told = drawer === undefined ? 0 : drawer === null ? box : (drawers.get(drawer) as number);
    if (amount > told && user !== owner) {
      await expect(pay()).rejects.toThrow('Nominal melebihi uang tunai di laci');
      return false;
    }
    await pay();
    moveFrom(drawer, -amount);
    if (drawer !== undefined && amount > told) {
      untold.set(drawer, Math.max(untold.get(drawer) ?? 0, amount - told));
    }
    return true;
  }

  /** Somebody brings change along and tells nobody. */
  function addUntoldChange(): void {
    const drawer = ownShift();
    if (drawer !== null || !usesShifts()) untold.set(drawer, (untold.get(drawer) ?? 0) + someAmount());
  }

  async function openShift(): Promise<void> {
    if (drawers.has(user)) return;
    const opening = random(20) * 10_000;
    // The change with which a shop's first shift begins is new to the books.
    if (database.selectOne('SELECT 1 FROM shifts WHERE location_id = ?', [main])) atHome -= opening;
    await call.cash.openShift(opening);
    drawers.set(user, opening);
  }

  /** The box goes on with what the last cashier leaves, unless it is in use beside the shifts. */
  function endShift(cashier: string, counted: number): void {
    drawers.delete(cashier);
    if (isBoxInUse) atHome += counted;
    else {
      atHome += box;
      box = counted;
    }
  }

  async function sellBolts(): Promise<void> {
    const cash = someAmount();
    const { saleId } = await sell(store, [[bolt, cash + transfer]], {
      payments: [
        { method: 'TRANSFER', amount: transfer },
        { method: 'CASH', amount: cash + 2000 },
      ],
    });
    sales.push({ id: saleId, shiftOf: ownShift(), cash });
    move(cash);
    inBank += transfer;
  }

  async function voidSale(): Promise<void> {
    const sale = sales.pop();
    if (!sale) return;
    const { status } = database.selectOne(
      'SELECT status FROM shifts WHERE id = (SELECT shift_id FROM sales WHERE id = ?)',
      [sale.id],
    ) as { status: string };
    workAs(store, owner);
    const voiding = call.sales.voidSale(sale.id, 'Salah input');
    if (status === 'CLOSED') return expect(voiding).rejects.toMatchObject({ code: 'VOID_WINDOW_CLOSED' });
    await voiding;
    move(-sale.cash, sale.shiftOf);
    inBank -= transfer;
  }

  async function returnGoods(): Promise<void> {
    const sale = sales.pop();
    if (!sale) return;
    payBack(store, sale.id, 'CASH', sale.cash, 400);
    move(400 - sale.cash);
  }

  async function takeOldDebt(): Promise<void> {
    // The owner may have no drawer.
    if (random(3) === 0) user = owner;
    workAs(store, user);
    const amount = someAmount();
    const receivableId = addReceivable(store, customer, { amount });
    payReceivable(store.context, { receivableId, amount, method: 'CASH', note: '' });
    moveFrom(drawerOf(user), amount);
  }

  async function putCashIn(): Promise<void> {
    const amount = someAmount();
    await call.cash.recordDrawerCash('IN', amount, 'Uang kecil');
    move(amount);
  }

  async function takeCashOut(): Promise<void> {
    const amount = 3 * someAmount();
    const taking = call.cash.recordDrawerCash('OUT', amount, 'Beli lap');
    if (amount > cashAtHand()) return expect(taking).rejects.toThrow('melebihi saldo kas di laci');
    await taking;
    move(-amount);
  }

  async function spend(): Promise<void> {
    const amount = 2 * someAmount();
    const isFromBank = user === owner && random(3) === 0;
    const pay = async () => {
      const expense = await payExpense(store, { amount, accountId: isFromBank ? bankAccount : null });
      expenses.push({ ...expense, amount, isFromBank });
    };
    if (isFromBank) {
      await pay();
      inBank -= amount;
    } else await payFromDrawer(amount, pay);
  }

  async function voidExpense(): Promise<void> {
    const [expense] = expenses.splice(random(expenses.length), 1);
    if (!expense) return;
    const { id, amount, isFromBank } = expense;
    const paidBy = database.selectOne<Row<'shifts'>>(
      'SELECT * FROM shifts WHERE id = (SELECT shift_id FROM expenses WHERE id = ?)',
      [id],
    );
    workAs(store, owner);
    await call.finance.voidExpense(id, 'Salah input');
    if (isFromBank) inBank += amount;
    else if (!paidBy) atHome += amount;
    else if (paidBy.status !== 'OPEN' && (isAutoDailyDrawer(paidBy) || !drawers.has(paidBy.user_id))) {
      moveFrom(drawerOf(owner), amount);
    } else moveFrom(isAutoDailyDrawer(paidBy) ? null : paidBy.user_id, amount);
  }

  async function bringToBank(): Promise<void> {
    user = owner;
    workAs(store, owner);
    const amount = 3 * someAmount();
    const accounts = { fromAccountId: drawerAccount, toAccountId: bankAccount };
    await payFromDrawer(amount, () => call.finance.transferBetweenAccounts({ ...accounts, amount, note: '' }));
    inBank += amount;
  }

  async function fetchFromBank(): Promise<void> {
    workAs(store, owner);
    const amount = someAmount();
    const accounts = { fromAccountId: bankAccount, toAccountId: drawerAccount };
    await call.finance.transferBetweenAccounts({ ...accounts, amount, note: '' });
    inBank -= amount;
    moveFrom(drawerOf(owner), amount);
  }

  async function emptyClosedOutlet(): Promise<void> {
    workAs(store, owner);
    const amount = Math.min(someAmount(), inClosed);
    if (amount === 0) return;
    const accounts = { fromAccountId: closedAccount, toAccountId: bankAccount };
    await call.finance.transferBetweenAccounts({ ...accounts, amount, note: '' });
    inClosed -= amount;
    inBank += amount;
  }

  /** Who brings something back to a closed outlet gets the money here. */
  async function returnFromClosedOutlet(): Promise<void> {
    const sale = salesThere.pop();
    if (!sale) return;
    user = owner;
    workAs(store, owner);
    await expect(call.sales.voidSale(sale.saleId, 'Salah input')).rejects.toThrow('Gunakan retur');
    if (usesShifts()) await openShift();
    await takeBack(store, sale, { 0: 20_000 });
    move(-20_000);
  }

  async function depositCash(): Promise<void> {
    const amount = 3 * someAmount();
    if (await payFromDrawer(amount, () => call.finance.depositToCompanyCash(amount, ''))) inCompanyCash += amount;
  }

  async function count(): Promise<void> {
    const [expected, counted] = [cashAtHand(), countOf(ownShift())];
    if (drawers.has(user)) {
      expect(await call.cash.closeOwnShift(counted, '')).toMatchObject({ cash_diff: counted - expected });
      endShift(user, counted);
    } else {
      expect(await call.cash.countDailyDrawer(counted, '')).toMatchObject({ diff: counted - expected });
      move(counted - expected);
      // All cash of the shop lies in the box: what had been taken home before is gone.
      if (drawers.size === 0) atHome = 0;
      expect(await call.cash.loadDailyDrawerScreen()).toMatchObject({ firstCashToConfirm: null });
    }
  }

  async function tellFirstCash(): Promise<void> {
    const { firstCashToConfirm: expected } = await call.cash.loadDailyDrawerScreen();
    if (expected === null) return;
    const told = pick([null, expected, someAmount()]);
    await call.cash.answerFirstCashQuestion(told);
    if (told === null || told === expected) return;
    box += told - expected;
    isBoxInUse = true;
    if (drawers.size === 0) atHome = 0;
  }

  async function changeMode(): Promise<void> {
    workAs(store, owner);
    if (usesShifts()) {
      for (const { shiftId, userName } of listOpenShifts(database)) {
        const cashier = people[['Ani', 'Budi', 'Cici'].indexOf(userName)] as string;
        const counted = countOf(cashier);
        await call.cash.closeShiftByOwner(shiftId, counted, '');
        endShift(cashier, counted);
      }
      await call.cash.changeCashMode('NO_SHIFT');
    } else {
      await call.cash.changeCashMode('SHIFT');
      isBoxInUse = false;
    }
  }

  const often = [sellBolts, sellBolts, sellBolts, takeOldDebt, takeCashOut, spend];
  const atTill = [putCashIn, addUntoldChange, voidSale, returnGoods, count, openShift, tellFirstCash, changeMode];
  const elsewhere = [bringToBank, fetchFromBank, depositCash, emptyClosedOutlet, returnFromClosedOutlet];
  const actions = [...often, ...often, ...atTill, ...elsewhere, voidExpense];
  for (let step = 0; step < 400; step++) {
    vi.setSystemTime(Date.now() + 1 + random(5 * 60 * 60_000));
    if (step % 10 === 0) keepDrawerCheckpoints(database);
    user = pick(people);
    workAs(store, user);
    if (usesShifts()) await openShift();
    await pick(actions)();

    const shifts = listOpenShifts(database).map(({ expectedCash }) => expectedCash);
    expect(shifts).toEqual([...drawers.values()]);
    if (!usesShifts()) expect(await call.cash.loadDrawerToday()).toMatchObject({ cashInDrawer: box });
    const balanceOf = (method: string) => accountBalance(database, accountForPaymentMethod(database, method));
    expect(balanceOf('CASH')).toBe(shifts.reduce((sum, cash) => sum + cash, box) + atHome);
    expect(balanceOf('TRANSFER')).toBe(inBank);
    expect(accountBalance(database, closedAccount)).toBe(inClosed);
    if (openDrawerOf(database, closed)) expect(cashAtChainEnd(autoDrawerChain(database, closed))).toBe(inClosed);
    const companyCash = inCompanyCash && accountBalance(database, 'company-cash');
    expect(companyCash).toBe(inCompanyCash);
    workAs(store, owner);
    const { book } = await call.finance.loadCashBook(wholeBook());
    expect(book.inTotal - book.outTotal).toBe(balanceOf('CASH') + inClosed + inBank + inCompanyCash);
  }
});
