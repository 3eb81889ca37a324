import { expect, test } from 'vitest';
import { accountBalance } from '../cash/cash-accounts.ts';
import { loadVariantUnits } from '../catalog/variant-units.ts';
import { sumOf } from '../core/sum-of.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { addSupplier, delivery } from '../testing/test-purchases.ts';
import { sell, type TestSale, takeBack } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

interface Sold extends TestSale {
  variantId: string;
  leftMilli: number;
  total: number;
  isReturned: boolean;
}

/** Goods as they are, with their exact average and how far whole rupiah may be from it by now. */
interface Goods {
  milli: number;
  average: number;
  rounding: number;
}

test.each([
  [1, 'NO_SHIFT'],
  [2, 'SHIFT'],
  [3, 'NO_SHIFT'],
  [4, 'SHIFT'],
] as const)('what is bought, owed, paid and sold adds up (%i, %s)', async (seed, mode) => {
  const store = openWorkshop();
  const { database, call } = store;
  const random = seededRandom(seed);
  const pick = <Value>(values: readonly Value[]): Value => oneOf(random, values);
  const cashier = store.context.session.userId;
  const buyers = [cashier, addStaff(store, 'Gito', 'GUDANG')];
  const boxes = [{ id: null, unitId: unitId(store, 'box'), factorMilli: 11_750, barcode: null, sellPrice: null }];
  const litre = { unitId: unitId(store, 'l'), sellPrice: 30_000, units: boxes };
  const variants = ['Oli', 'Aditif', 'Air aki'].map((name) => addGoods(store, { ...litre, name }));
  const suppliers = [addSupplier(store, { name: 'Maju' }), addSupplier(store, { name: 'Jaya' })];
  const accountOf = (type: string) =>
    (database.selectOne('SELECT id FROM cash_accounts WHERE type = ?', [type]) as { id: string }).id;
  const [drawer, bank] = [accountOf('CASH_DRAWER'), accountOf('BANK')];

  // The same shop on paper.
  const stock = new Map(variants.map((id): [string, Goods] => [id, { milli: 0, average: 0, rounding: 0 }]));
  const accounts = { [drawer]: 0, [bank]: 0 };
  let cashInDrawer = 0;
  const debts = new Map<string, number>();
  let sales: Sold[] = [];

  if (mode === 'SHIFT') {
    await call.cash.changeCashMode('SHIFT');
    await call.cash.openShift(0);
  }

  function pay(accountId: string, amount: number): void {
    accounts[accountId] = (accounts[accountId] as number) - amount;
    if (accountId === drawer) cashInDrawer -= amount;
  }

  async function buy(): Promise<void> {
    workAs(store, pick(buyers));
    const isOwner = store.context.session.userId === cashier;
    const lines = variants.slice(random(3)).map((variantId) => {
      const qtyMilli = 250 * (4 + random(40));
      const uomId = pick([null, String(loadVariantUnits(store.context, variantId)[0]?.id)]);
      return { variantId, qtyMilli, damagedQtyMilli: 250 * random(4), unitCost: 1000 + random(40_000), uomId };
    });
    const accountId = pick([drawer, bank]);
    const paymentType = pick(['CASH', 'CREDIT'] as const);
    const paidNow = paymentType === 'CREDIT' && isOwner ? random(2) * random(1000) : 0;
    const posting = call.purchasing.postGoodsReceipt(
      delivery(store, pick(suppliers), lines, {
        accountId,
        paymentType,
        paidNow,
        discount: random(900),
        extraCost: random(2) * random(50_000),
        tax: pick([null, { mode: 'INCLUSIVE', rateBps: 1100 }, { mode: 'EXCLUSIVE', rateBps: 1100 }] as const),
      }),
    );
    // Only the owner knows of more money than the books.
    const receipt = isOwner ? await posting : await posting.catch(({ message }: Error) => message);
    if (typeof receipt === 'string') {
      expect([receipt.split('.')[0], accountId]).toEqual(['Nominal melebihi uang tunai di laci', drawer]);
      return;
    }
    const { total, taxTotal, receiptId, outstanding } = receipt;
    const isFromDrawer = paymentType === 'CASH' && accountId === drawer;
    if (!isOwner && isFromDrawer) expect(total).toBeLessThanOrEqual(cashInDrawer);
    if (paymentType === 'CASH') pay(accountId, total);
    else {
      pay(accountId, paidNow);
      debts.set(receiptId, total - paidNow);
      expect(outstanding).toBe(total - paidNow);
    }
    // All that was paid for goods is what they are worth now, but for the rounding of each unit's cost.
    const { worth, units } = database.selectOne(
      `SELECT sum(landed_unit_cost * (qty_milli - damaged_qty_milli)) / 1000.0 AS worth,
         sum(qty_milli - damaged_qty_milli) / 1000.0 AS units FROM goods_receipt_items WHERE receipt_id = ?`,
      [receiptId],
    ) as { worth: number; units: number };
    expect(Math.abs(worth - (total - taxTotal))).toBeLessThanOrEqual(units / 2 + 1e-6);
  }

  async function payDebt(): Promise<void> {
    const [debt] = database.selectAll<{ id: string; receiptId: string; rest: number }>(
      `SELECT id, receipt_id AS receiptId, amount - paid_amount AS rest FROM payables
       WHERE status = 'OPEN' ORDER BY rowid LIMIT 1 OFFSET ?`,
      [random(3)],
    );
    if (!debt) return;
    const accountId = pick([drawer, bank]);
    const amount = pick([debt.rest, 1 + random(debt.rest)]);
    const payment = { payableId: debt.id, accountId, amount, note: '' };
    expect(await call.purchasing.recordPayablePayment(payment)).toMatchObject({ rest: debt.rest - amount });
    pay(accountId, amount);
    debts.set(debt.receiptId, debt.rest - amount);
  }

  async function sellSome(): Promise<void> {
    const variantId = pick(variants);
    const { milli } = stock.get(variantId) as Goods;
    if (milli < 250) return;
    const soldMilli = 250 * (1 + random(Math.floor(milli / 250)));
    const sale = await sell(store, [[variantId, soldMilli]]);
    const total = (soldMilli * 30_000) / 1000;
    accounts[drawer] = (accounts[drawer] as number) + total;
    cashInDrawer += total;
    sales.push({ ...sale, variantId, leftMilli: soldMilli, total, isReturned: false });
  }

  async function takeSomeBack(): Promise<void> {
    const returnable = sales.filter(({ leftMilli }) => leftMilli > 0);
    if (returnable.length === 0) return;
    const sale = pick(returnable);
    const isVoid = !sale.isReturned && random(2) === 0;
    const milli = isVoid ? sale.leftMilli : 250 * (1 + random(sale.leftMilli / 250));
    if (isVoid) await call.sales.voidSale(sale.saleId, 'Salah input');
    else await takeBack(store, sale, { 0: milli });
    const amount = (milli * 30_000) / 1000;
    accounts[drawer] = (accounts[drawer] as number) - amount;
    cashInDrawer -= amount;
    sales = sales.map((other) =>
      other === sale ? { ...sale, leftMilli: sale.leftMilli - milli, isReturned: true } : other,
    );
  }

  let lastMovement = 0;
  /** Follows every movement without rounding anything. */
  function followMovements(): void {
    const movements = database.selectAll<{ row: number; variantId: string; milli: number; cost: number }>(
      `SELECT rowid AS row, variant_id AS variantId, qty_milli AS milli, unit_cost AS cost FROM stock_movements
       WHERE rowid > ? ORDER BY rowid`,
      [lastMovement],
    );
    for (const { row, variantId, milli, cost } of movements) {
      const goods = stock.get(variantId) as Goods;
      if (milli > 0) {
        const before = goods.milli / (goods.milli + milli);
        goods.average = goods.average * before + cost * (1 - before);
        goods.rounding = goods.rounding * before + 0.5;
      }
      goods.milli += milli;
      lastMovement = row;
    }
  }

  for (let step = 0; step < 250; step++) {
    workAs(store, cashier);
    await pick([buy, payDebt, sellSome, sellSome, takeSomeBack])();
    followMovements();

    workAs(store, cashier);
    const levels = database.selectAll<{ id: string; milli: number; average: number }>(
      'SELECT variant_id AS id, on_hand_milli AS milli, avg_cost AS average FROM stock_levels',
    );
    for (const { id, milli, average } of levels) {
      const exact = stock.get(id) as Goods;
      expect(milli).toBe(exact.milli);
      expect(Math.abs(average - exact.average)).toBeLessThanOrEqual(exact.rounding + 1e-6);
    }
    expect([accountBalance(database, drawer), accountBalance(database, bank)]).toEqual([
      accounts[drawer],
      accounts[bank],
    ]);
    const page = await call.cash.loadShiftScreen();
    const { cashInDrawer: inDailyDrawer } = await call.cash.loadDrawerToday();
    const inShift =
      page.kind === 'OPEN_SHIFT'
        ? page.summary.cashSales + page.summary.cashIn - page.summary.cashOut - page.summary.cashRefunds
        : 0;
    expect(mode === 'SHIFT' ? inShift : inDailyDrawer).toBe(cashInDrawer);
    const { totalOutstanding } = await call.purchasing.listPayables({
      tab: 'ALL',
      search: '',
      supplierId: null,
      limit: 1,
    });
    expect(totalOutstanding).toBe(sumOf([...debts.values()]));
  }
  const unexplained = database.selectAll(
    `SELECT id FROM payables p WHERE paid_amount <> (SELECT coalesce(sum(amount), 0) FROM payable_payments WHERE payable_id = p.id)
       OR status <> iif(paid_amount = amount, 'PAID', 'OPEN')`,
  );
  expect(unexplained).toEqual([]);
});
