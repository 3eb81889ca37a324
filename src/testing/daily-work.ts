import * as v from 'valibot';
import { updateWhere } from '../core/database/rows.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { clearManagedOutlet, manageOutlet } from '../core/location.ts';
import type { Row, TableName } from '../core/schema/contract.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { usualMapAnswers } from '../directory/new-store-on-map.ts';
import { emptyCart } from '../pos/cart.ts';
import { workshopDetails } from '../service_orders/order-details.ts';
import { getServiceOrderRow } from '../service_orders/order-records.ts';
import { nextStatuses } from '../service_orders/order-statuses.ts';
import type { VehicleEdit } from '../service_orders/vehicles/change-vehicle.ts';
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

/**
 * One of a table's rows, mostly one of the newest: so people often do things to the same one. Where there is none, nobody
 * can do what needs one.
 */
function some<Name extends TableName>(
  { database }: TestStore,
  random: Random,
  table: Name,
  condition = 'true',
): Row<Name> {
  const rows = database.selectAll<Row<Name>>(`SELECT * FROM ${table} WHERE ${condition} ORDER BY id`);
  return rows.length > 0 ? oneOf(random, random(3) > 0 ? rows.slice(-2) : rows) : fail(notFoundError(table));
}

const isThere = ({ database }: TestStore, table: TableName, condition = 'true'): boolean =>
  database.selectOne(`SELECT 1 FROM ${table} WHERE ${condition}`) !== null;

const someLine = (store: TestStore, random: Random) =>
  lineInput({ variantId: some(store, random, 'item_variants').id, qtyMilli: thousands(random, 3) });

const isOpen = "status NOT IN ('PICKED_UP', 'CANCELLED')";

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
  function checkTransfer(store, random) {
    const { id } = some(store, random, 'payments', "verification_status = 'PENDING'");
    return store.call.sales.markPaymentReceived(id);
  },
  async function payFromBalance(store, random) {
    const { id: variantId } = some(store, random, 'item_variants');
    const customerId = some(store, random, 'customers', 'merged_into IS NULL').id;
    const cart = { ...emptyCart, customerId, lines: [{ variantId, uomId: null, qtyMilli: 1000, discount: null }] };
    const { grandTotal } = await store.call.catalog.quoteCart({
      lines: [{ key: '', variantId, qtyMilli: 1000 }],
      customerId,
    });
    return store.call.pos.sellCart(cart, {
      payments: [{ method: 'STORE_CREDIT', amount: grandTotal }],
      idempotencyKey: uuidV7(),
      allowPayLater: false,
      supervisorCredentials: null,
    });
  },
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
  function spendMoney(store, random) {
    return payExpense(store, { amount: thousands(random, 5), accountId: some(store, random, 'cash_accounts').id });
  },
  function voidExpense(store, random) {
    return store.call.finance.voidExpense(some(store, random, 'expenses', 'voided_at IS NULL').id, 'Salah catat');
  },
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
  function voidCommission(store, random) {
    const { id } = some(store, random, 'commission_payouts', 'voided_at IS NULL');
    return store.call.commissions.voidCommissionPayout(id, 'Salah bayar');
  },
  function countDrawer({ call }, random) {
    return call.cash.countDailyDrawer(thousands(random, 100), '');
  },
  function moveCash({ call }, random) {
    return call.cash.recordDrawerCash(oneOf(random, ['IN', 'OUT']), thousands(random, 5), 'Uang kecil');
  },
  function changeCashMode({ call }, random) {
    return call.cash.changeCashMode(random(3) === 0 ? 'SHIFT' : 'NO_SHIFT');
  },
  function openShift({ call }, random) {
    return call.cash.openShift(thousands(random, 50));
  },
  function closeShift({ call }, random) {
    return call.cash.closeOwnShift(thousands(random, 100), '');
  },
  function closeForCashier(store, random) {
    const { id } = some(store, random, 'shifts', "status = 'OPEN'");
    return store.call.cash.closeShiftByOwner(id, thousands(random, 100), '');
  },
  function sellNewGoods(store, random) {
    return addGoods(store, {
      name: `Barang ${random(1000)}`,
      sellPrice: thousands(random, 50),
      // Some forget it, until they change the price.
      costPrice: random(2) * thousands(random, 9),
      initialStockMilli: thousands(random, 20),
    });
  },
  async function changeGoods(store, random) {
    const { form } = await store.call.catalog.loadProductEditor(some(store, random, 'items').id, false);
    const costPrice = form.costPrice || String(thousands(random, 9));
    const change = oneOf(random, [{ sellPrice: String(thousands(random, 50)) }, { name: `Barang ${random(1000)}` }]);
    return store.call.catalog.saveProductForm({ ...form, costPrice, ...change });
  },
  async function changeSet({ database, call }, random) {
    const known = database.selectOne<{ id: string }>("SELECT id FROM items WHERE name = 'Paket'");
    const { form } = await call.catalog.loadProductEditor(known?.id ?? null, true);
    const parts = database.selectAll<{ id: string }>(
      "SELECT v.id FROM item_variants v JOIN items i ON i.id = item_id WHERE i.item_type = 'STOCKED_GOOD' ORDER BY v.id",
    );
    const components = parts
      .slice(0, 1 + random(2))
      .map(({ id }) => ({ componentVariantId: id, label: '', unitCode: 'pcs', qty: `${1 + random(3)}` }));
    return call.catalog.saveProductForm({ ...form, name: 'Paket', sellPrice: '60000', components });
  },
  function changeServicePackage(store, random) {
    const isOfType = (type: string) => `item_id IN (SELECT id FROM items WHERE item_type = '${type}')`;
    const service = some(store, random, 'item_variants', isOfType('SERVICE')).id;
    const part = some(store, random, 'item_variants', isOfType('STOCKED_GOOD')).id;
    const parts = [{ variantId: part, qtyMilli: thousands(random, 3) }];
    return store.call.workshop.savePackageParts(service, { parts, isFixedPrice: false });
  },
  function showPrices(store, random) {
    const items = [1, 2, 3].map(() => some(store, random, 'items').id);
    return store.call.directory.setPublicPriceItems(items);
  },
  function goOnMap({ call }, random) {
    return call.directory.putNewStoreOnMap({
      ...usualMapAnswers(oneOf(random, ['MOTOR', 'CAR'])),
      location: { text: `-6.9${random(100)}, 107.6`, gps: null },
    });
  },
  function writeCustomerDown({ call }, random) {
    // So few numbers that people are written down twice, and merged.
    return call.customers.createCustomer({ name: `Bu ${random(100)}`, phone: `08123456${10 + random(9)}` });
  },
  function importCustomer(store, random) {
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
    return store.call.customers.redeemPointsToBalance(id, 1 + random(Math.max(1, points)));
  },
  function takeVehicleIn(store, random) {
    const plate = `B ${1 + random(4)} AB`;
    return store.call.workshop.postVehicleIntake(intake({ id: uuidV7(), plate, lines: [someLine(store, random)] }));
  },
  function changeOrder(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    const lines = store.database.selectAll<{ id: string }>('SELECT id FROM service_order_lines WHERE order_id = ?', [
      id,
    ]);
    const remove = lines.length > 1 && random(2) === 0 ? [oneOf(random, lines).id] : [];
    return store.call.serviceOrders.changeOrderLines(id, { add: [someLine(store, random)], remove });
  },
  function changeOrderLine(store, random) {
    const { id, order_id } = some(
      store,
      random,
      'service_order_lines',
      `order_id IN (SELECT id FROM service_orders WHERE ${isOpen})`,
    );
    const change = oneOf(random, [
      { qtyMilli: thousands(random, 3) },
      { unitPrice: thousands(random, 90) },
      { staffUserId: some(store, random, 'users').id },
    ]);
    return store.call.serviceOrders.changeOrderLines(order_id, { change: [{ id, ...change }] });
  },
  function noteOnOrder(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    const change = oneOf(random, [{ complaint: `Bunyi ${random(9)}` }, { diagnosis: `Aus ${random(9)}` }]);
    return store.call.workshop.changeWorkshopDetails(id, change);
  },
  function adviseNextService(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    return store.call.workshop.saveNextService(id, {
      date: null,
      km: thousands(random, 20),
      advice: `Ban ${random(9)}`,
    });
  },
  function changeVehicle(store, random) {
    const { id, type, brand, model, color, note } = some(store, random, 'vehicles', 'deleted_at IS NULL');
    const change = oneOf(random, [{ color: `Merah ${random(9)}` }, { note: `Baret ${random(9)}` }]);
    const known = { type, brand, model, color, note } as VehicleEdit;
    return store.call.serviceOrders.editVehicle(id, { ...known, ...change });
  },
  function changeOwner(store, random) {
    const { id } = some(store, random, 'vehicles', 'deleted_at IS NULL');
    const owner = some(store, random, 'customers', 'merged_into IS NULL').id;
    return store.call.serviceOrders.changeVehicleOwner(id, owner);
  },
  function correctPlate(store, random) {
    const { id } = some(store, random, 'vehicles', 'deleted_at IS NULL');
    return store.call.serviceOrders.correctPlate(id, `B ${1 + random(4)} AB`);
  },
  function shareWork(store, random) {
    const { id, order_id } = some(
      store,
      random,
      'service_order_lines',
      `order_id IN (SELECT id FROM service_orders WHERE ${isOpen})`,
    );
    return store.call.workshop.splitLine(order_id, id, some(store, random, 'users').id);
  },
  function moveOrderOn(store, random) {
    const order = some(store, random, 'service_orders', isOpen);
    const status = oneOf(random, nextStatuses(order.status, order.kind));
    return store.call.serviceOrders.changeServiceOrderStatus(order.id, status);
  },
  function askCustomer(store, random) {
    const { id, order_id } = some(
      store,
      random,
      'service_order_lines',
      `order_id IN (SELECT id FROM service_orders WHERE ${isOpen})`,
    );
    const decision = oneOf(random, ['APPROVED', 'DECLINED'] as const);
    return store.call.workshop.recordLineDecisions(order_id, [{ lineId: id, decision }], 'PHONE', {
      reason: 'Berubah',
    });
  },
  function payDeposit(store, random) {
    const deposit = { amount: thousands(random, 9), method: oneOf(random, ['CASH', 'TRANSFER']) };
    return store.call.serviceOrders.receiveDownPayment(some(store, random, 'service_orders', isOpen).id, deposit);
  },
  function orderPart(store, random) {
    const { id, order_id, special_order } = some(
      store,
      random,
      'service_order_lines',
      `order_id IN (SELECT id FROM service_orders WHERE ${isOpen})`,
    );
    return special_order === 1
      ? store.call.workshop.markSpecialPartArrived(order_id, id)
      : store.call.workshop.orderSpecialPart(order_id, id, { supplierId: null, eta: null });
  },
  async function handVehicleOver(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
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
    const { id } = some(store, random, 'service_orders', isOpen);
    if (!isThere(store, 'locations', 'is_default = 0')) addOutlet(store, 'Bekasi');
    const outlet = some(store, random, 'locations', 'is_default = 0');
    return store.call.serviceOrders.sendOrderTransfer(id, outlet.id, 'Alatnya di sana');
  },
  async function inspectVehicle(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    const pointKey = oneOf(random, ['tires', 'battery']);
    const grade = oneOf(random, ['OK', 'URGENT'] as const);
    await store.call.workshop.saveInspectionGrades(id, [{ pointKey, grade, note: `${random(9)}` }]);
    return store.call.workshop.findingsToEstimate(id);
  },
  function cancelOrder(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    const cancellation = { reason: 'Tidak jadi', refundMethod: oneOf(random, ['CASH', 'TRANSFER']), approval: null };
    return store.call.workshop.cancelWorkshopOrder(id, cancellation);
  },
  function addPerson(store, random) {
    const name = oneOf(random, ['Budi', 'Cici', 'Dodi']);
    if (!isThere(store, 'users', `username = '${name.toLowerCase()}'`)) addStaff(store, name, 'CASHIER');
  },
  function signIn(store, random) {
    return store.call.staff.signIn(some(store, random, 'users').username, testPin);
  },
  function switchPersonOff(store, random) {
    const { id } = some(store, random, 'users', "username <> 'ani'");
    updateWhere(store.database, 'users', { active: random(2) }, 'id = ?', [id]);
  },
  function changeSetting({ database }, random) {
    const key = oneOf(random, ['crm.member', 'workshop']);
    const settings = readSetting(database, key, v.record(v.string(), v.unknown()));
    writeSetting(database, key, { ...settings, [oneOf(random, ['one', 'other'])]: random(100) });
  },
];
