import { updateWhere } from '../core/database/rows.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { clearManagedOutlet, manageOutlet } from '../core/location.ts';
import type { Row, TableName } from '../core/schema/contract.ts';
import { writeSetting } from '../core/settings.ts';
import { usualMapAnswers } from '../directory/new-store-on-map.ts';
import { workshopDetails } from '../service_orders/order-details.ts';
import { getServiceOrderRow } from '../service_orders/order-records.ts';
import { nextStatuses } from '../service_orders/order-statuses.ts';
import { oneOf } from './pulled-rows.ts';
import { payExpense } from './test-expenses.ts';
import { importFile } from './test-imports.ts';
import { intake, lineInput } from './test-intakes.ts';
import { pickup } from './test-orders.ts';
import { addGoods } from './test-products.ts';
import { addSupplier, delivery } from './test-purchases.ts';
import { sell, takeBack } from './test-sales.ts';
import { addOutlet, addStaff } from './test-staff.ts';
import { type TestStore, testPin } from './test-store.ts';

type Random = (limit: number) => number;

/** One of a table's rows. Where there is none, nobody can do what needs one. */
function some<Name extends TableName>(
  { database }: TestStore,
  random: Random,
  table: Name,
  condition = 'true',
): Row<Name> {
  const rows = database.selectAll<Row<Name>>(`SELECT * FROM ${table} WHERE ${condition} ORDER BY id`);
  return rows.length > 0 ? oneOf(random, rows) : fail(notFoundError(table));
}

const isThere = ({ database }: TestStore, table: TableName, condition = 'true'): boolean =>
  database.selectOne(`SELECT 1 FROM ${table} WHERE ${condition}`) !== null;

const someLine = (store: TestStore, random: Random) =>
  lineInput({ variantId: some(store, random, 'item_variants').id, qtyMilli: thousands(random, 3) });

const thousands = (random: Random, most: number): number => 1000 * (1 + random(most));

/**
 * What people do in a workshop all day, on any of its phones. Devices must agree whatever they do at the same time: a
 * room that writes new tables adds its work here.
 */
export const dailyWork: readonly ((store: TestStore, random: Random) => unknown)[] = [
  function sellForCash(store, random) {
    const goods = [1, 2].map(() => some(store, random, 'item_variants').id);
    return sell(
      store,
      [...new Set(goods)].map((id) => [id, thousands(random, 4)]),
      { customerId: some(store, random, 'customers', 'merged_into IS NULL').id },
    );
  },
  function sellOnCredit(store, random) {
    const { id } = some(store, random, 'item_variants');
    const customer = some(store, random, 'customers', 'merged_into IS NULL');
    return sell(store, [[id, thousands(random, 4)]], {
      customerId: customer.id,
      payments: [{ method: oneOf(random, ['CASH', 'TRANSFER']), amount: 1000, verificationStatus: 'PENDING' }],
    });
  },
  (store, random) =>
    store.call.sales.markPaymentReceived(some(store, random, 'payments', "verification_status = 'PENDING'").id),
  function takeGoodsBack(store, random) {
    const { id: saleId } = some(store, random, 'sales', "status = 'COMPLETED'");
    const items = store.database.selectAll<{ id: string }>('SELECT id FROM sale_items WHERE sale_id = ?', [saleId]);
    const sale = { saleId, itemIds: items.map(({ id }) => id) } as Parameters<typeof takeBack>[1];
    return takeBack(store, sale, { [random(2)]: 1000 }, { restock: random(3) > 0 });
  },
  function voidSale(store, random) {
    const { id } = some(
      store,
      random,
      'sales',
      `status = 'COMPLETED' AND shift_id IN (SELECT id FROM shifts WHERE status = 'OPEN')`,
    );
    return store.call.sales.voidSale(id, 'Salah input');
  },
  function payDebt(store, random) {
    const { id, amount, paid_amount } = some(store, random, 'receivables', "status = 'OPEN' AND amount > paid_amount");
    const payment = { receivableId: id, amount: 1 + random(amount - paid_amount), method: 'CASH', note: '' };
    return store.call.receivables.payReceivable(payment);
  },
  function correctStock(store, random) {
    const isMore = random(2) === 0;
    return store.call.catalog.postStockAdjustment({
      variantId: some(store, random, 'item_variants').id,
      qtyMilli: isMore ? thousands(random, 5) : -thousands(random, 5),
      type: 'ADJUST',
      unitCost: isMore ? thousands(random, 50) : null,
      reason: 'Hitung ulang',
    });
  },
  async function countStock(store, random) {
    const { call, database } = store;
    const isCounting = isThere(store, 'stock_opnames', "status = 'DRAFT'");
    if (!isCounting) {
      return call.inventory.createStockOpname({ scope: 'ALL', categoryId: null, variantIds: [], note: '' });
    }
    const { id } = some(store, random, 'stock_opnames', "status = 'DRAFT'");
    const lines = database.selectAll<{ id: string }>('SELECT id FROM stock_opname_items WHERE opname_id = ?', [id]);
    await call.inventory.saveOpnameCounts(
      id,
      lines.map((line) => ({ lineId: line.id, countedMilli: thousands(random, 20) })),
    );
    return call.inventory.postStockOpname(id);
  },
  async function moveGoods(store, random) {
    const { call, database } = store;
    if (!isThere(store, 'locations', 'is_default = 0')) addOutlet(store, 'Bekasi');
    if (!isThere(store, 'stock_transfers', "status IN ('DRAFT', 'SENT')")) {
      const toId = some(store, random, 'locations', 'is_default = 0').id;
      const line = { variantId: some(store, random, 'item_variants').id, qtyMilli: thousands(random, 5) };
      return call.inventory.createStockTransfer({ toId, note: '', lines: [line] });
    }
    const { id, status, to_location_id } = some(store, random, 'stock_transfers', "status IN ('DRAFT', 'SENT')");
    if (status === 'DRAFT') {
      return random(3) > 0 ? call.inventory.sendStockTransfer(id) : call.inventory.cancelStockTransfer(id);
    }
    manageOutlet(database, to_location_id);
    try {
      return await call.inventory.receiveStockTransfer(id, new Map(), 'NOTE');
    } finally {
      clearManagedOutlet(database);
    }
  },
  async function buyGoods(store, random) {
    if (!isThere(store, 'suppliers')) addSupplier(store, { name: 'PT Maju' });
    const supplierId = some(store, random, 'suppliers').id;
    const line = {
      variantId: some(store, random, 'item_variants').id,
      qtyMilli: thousands(random, 9),
      unitCost: thousands(random, 40),
    };
    const id = uuidV7();
    return store.call.purchasing.postGoodsReceipt(
      delivery(store, supplierId, [line], { id, paymentType: 'CREDIT', accountId: null }),
    );
  },
  function paySupplier(store, random) {
    const { id, amount, paid_amount } = some(store, random, 'payables', "status = 'OPEN'");
    const accountId = some(store, random, 'cash_accounts', "type = 'BANK'").id;
    return store.call.purchasing.recordPayablePayment({
      payableId: id,
      accountId,
      amount: 1 + random(amount - paid_amount),
      note: '',
    });
  },
  (store, random) =>
    payExpense(store, { amount: thousands(random, 5), accountId: some(store, random, 'cash_accounts').id }),
  (store, random) =>
    store.call.finance.voidExpense(some(store, random, 'expenses', 'voided_at IS NULL').id, 'Salah catat'),
  function payCommission(store, random) {
    const day = `2026-02-${10 + random(19)}`;
    return store.call.commissions.payCommission({
      staffUserId: some(store, random, 'users').id,
      periodFrom: `${day}T00:00:00.000Z`,
      periodTo: `${day}T23:59:59.999Z`,
      accountId: some(store, random, 'cash_accounts').id,
      amount: thousands(random, 5),
      note: '',
    });
  },
  (store, random) =>
    store.call.commissions.voidCommissionPayout(
      some(store, random, 'commission_payouts', 'voided_at IS NULL').id,
      'Salah bayar',
    ),
  ({ call }, random) => call.cash.countDailyDrawer(thousands(random, 100), ''),
  ({ call }, random) => call.cash.recordDrawerCash(oneOf(random, ['IN', 'OUT']), thousands(random, 5), 'Uang kecil'),
  (store, random) =>
    addGoods(store, {
      name: `Barang ${random(1000)}`,
      sellPrice: thousands(random, 50),
      // Some forget it, until they change the price.
      costPrice: random(2) * thousands(random, 9),
      initialStockMilli: thousands(random, 20),
    }),
  async function changePrice(store, random) {
    const { form } = await store.call.catalog.loadProductEditor(some(store, random, 'items').id, false);
    const costPrice = form.costPrice || String(thousands(random, 9));
    return store.call.catalog.saveProductForm({ ...form, costPrice, sellPrice: String(thousands(random, 50)) });
  },
  function showPrices(store, random) {
    const items = [1, 2, 3].map(() => some(store, random, 'items').id);
    return store.call.directory.setPublicPriceItems(items);
  },
  ({ call }, random) =>
    call.directory.putNewStoreOnMap({
      ...usualMapAnswers(oneOf(random, ['MOTOR', 'CAR'])),
      location: { text: `-6.9${random(100)}, 107.6`, gps: null },
    }),
  // So few numbers that people are written down twice, and merged.
  ({ call }, random) =>
    call.customers.createCustomer({ name: `Bu ${random(100)}`, phone: `08123456${10 + random(9)}` }),
  function importCustomer(store, random) {
    const row = `Bu ${random(100)};08123456${10 + random(9)};${random(9)};${thousands(random, 3)};${thousands(random, 3)}`;
    return importFile(store, 'customers', `nama;telepon;poin;deposit;piutang\n${row}\n`);
  },
  function changeCustomer(store, random) {
    const { id, name, phone } = some(store, random, 'customers', 'merged_into IS NULL');
    return store.call.customers.updateCustomer(id, { name, phone, notes: `${random(9)}` });
  },
  function topUpBalance(store, random) {
    const customerId = some(store, random, 'customers', 'merged_into IS NULL').id;
    const request = { customerId, number: uuidV7(), method: 'CASH', productId: null, amount: thousands(random, 50) };
    return store.call.customers.topUpCustomerCredit(request);
  },
  function tradePoints(store, random) {
    const { id, points } = some(store, random, 'customers', 'merged_into IS NULL');
    return store.call.customers.redeemPointsToBalance(id, 1 + random(Math.max(1, points)));
  },
  function takeVehicleIn(store, random) {
    const plate = `B ${1 + random(4)} AB`;
    return store.call.workshop.postVehicleIntake(intake({ id: uuidV7(), plate, lines: [someLine(store, random)] }));
  },
  function changeOrder(store, random) {
    const { id } = some(store, random, 'service_orders');
    const lines = store.database.selectAll<{ id: string }>('SELECT id FROM service_order_lines WHERE order_id = ?', [
      id,
    ]);
    const remove = lines.length > 1 && random(2) === 0 ? [oneOf(random, lines).id] : [];
    return store.call.serviceOrders.changeOrderLines(id, { add: [someLine(store, random)], remove });
  },
  function shareWork(store, random) {
    const { id, order_id } = some(store, random, 'service_order_lines');
    return store.call.workshop.splitLine(order_id, id, some(store, random, 'users').id);
  },
  function moveOrderOn(store, random) {
    const order = some(store, random, 'service_orders');
    const status = oneOf(random, ['ESTIMATE', 'IN_PROGRESS', 'READY'] as const);
    return store.call.serviceOrders.changeServiceOrderStatus(order.id, status);
  },
  function askCustomer(store, random) {
    const { id, order_id } = some(store, random, 'service_order_lines');
    const decision = oneOf(random, ['APPROVED', 'DECLINED'] as const);
    return store.call.workshop.recordLineDecisions(order_id, [{ lineId: id, decision }], 'PHONE', {
      reason: 'Berubah',
    });
  },
  function payDeposit(store, random) {
    const deposit = { amount: thousands(random, 9), method: oneOf(random, ['CASH', 'TRANSFER']) };
    return store.call.serviceOrders.receiveDownPayment(some(store, random, 'service_orders').id, deposit);
  },
  function orderPart(store, random) {
    const { id, order_id, special_order } = some(store, random, 'service_order_lines');
    return special_order === 1
      ? store.call.workshop.markSpecialPartArrived(order_id, id)
      : store.call.workshop.orderSpecialPart(order_id, id, { supplierId: null, eta: null });
  },
  async function handVehicleOver(store, random) {
    const { id } = some(store, random, 'service_orders', "status NOT IN ('PICKED_UP', 'CANCELLED')");
    for (const status of ['ESTIMATE', 'APPROVED', 'IN_PROGRESS', 'READY'] as const) {
      const order = getServiceOrderRow(store.database, id);
      if (order.status !== 'READY' && nextStatuses(order.status, order.kind).includes(status)) {
        await store.call.serviceOrders.changeServiceOrderStatus(id, status);
      }
    }
    const excessMethod = oneOf(random, ['STORE_CREDIT', 'CASH', 'TRANSFER'] as const);
    const request = pickup(thousands(random, 100), { allowPayLater: random(4) === 0, excessMethod });
    return store.call.serviceOrders.pickUpOrder(id, request);
  },
  function claimWarranty(store, random) {
    const { id, order_id } = some(store, random, 'service_order_lines', 'warranty_until_date IS NOT NULL');
    const { vehicleId } = workshopDetails(some(store, random, 'service_orders', `id = '${order_id}'`));
    const claim = { vehicleId: String(vehicleId), lineIds: [id], problem: 'Masih bunyi', odometer: null };
    return store.call.workshop.createWarrantyClaim(claim);
  },
  function sendOrderOn(store, random) {
    const { id } = some(store, random, 'service_orders');
    if (!isThere(store, 'locations', 'is_default = 0')) addOutlet(store, 'Bekasi');
    const outlet = some(store, random, 'locations', 'is_default = 0');
    return store.call.serviceOrders.sendOrderTransfer(id, outlet.id, 'Alatnya di sana');
  },
  async function inspectVehicle(store, random) {
    const { id } = some(store, random, 'service_orders');
    const pointKey = oneOf(random, ['tires', 'battery']);
    const grade = oneOf(random, ['OK', 'URGENT'] as const);
    await store.call.workshop.saveInspectionGrades(id, [{ pointKey, grade, note: `${random(9)}` }]);
    return store.call.workshop.findingsToEstimate(id);
  },
  function cancelOrder(store, random) {
    const { id } = some(store, random, 'service_orders');
    const cancellation = { reason: 'Tidak jadi', refundMethod: oneOf(random, ['CASH', 'TRANSFER']), approval: null };
    return store.call.workshop.cancelWorkshopOrder(id, cancellation);
  },
  function addPerson(store, random) {
    const name = oneOf(random, ['Budi', 'Cici', 'Dodi']);
    if (!isThere(store, 'users', `username = '${name.toLowerCase()}'`)) addStaff(store, name, 'CASHIER');
  },
  (store, random) => store.call.staff.signIn(some(store, random, 'users').username, testPin),
  function switchPersonOff(store, random) {
    const { id } = some(store, random, 'users', "username <> 'ani'");
    updateWhere(store.database, 'users', { active: random(2) }, 'id = ?', [id]);
  },
  ({ database }, random) => writeSetting(database, oneOf(random, ['crm.member', 'workshop']), { value: random(100) }),
];
