/*
 * Random steps that take a vehicle through a workshop order: intake, changes to lines and notes,
 * status moves, deposits, special parts, inspection, handover, cancellation and warranty claims.
 * They share no variables; what links them is the rows in the store, so an order taken in by one
 * step can be changed, sent on or closed by a later one. Most pick an order that is still open, or
 * a line of one, and fail with a not-found error when there is none. The handover drives an order
 * through several statuses in one step, while the others make a single move or change.
 */
import { uuidV7 } from '../../core/ids.ts';
import { nextStatuses } from '../../service_orders/next-statuses.ts';
import { getServiceOrderRow } from '../../service_orders/order-records.ts';
import type { VehicleEdit } from '../../service_orders/vehicles/change-vehicle.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';
import { oneOf } from '../seeded-random.ts';
import { intake } from '../test-intakes.ts';
import { finishNewWork, pickup } from '../test-orders.ts';
import { addOutlet } from '../test-staff.ts';
import { isThere, some, someLine, thousands, type Work } from './work.ts';

/**
 * An order in any other status counts as open, including one that is READY but not yet picked up.
 */
const isOpen = "status NOT IN ('PICKED_UP', 'CANCELLED')";
/**
 * The same rule for rows that point to an order, such as its lines, so that lines of closed orders
 * are not picked.
 */
const ofOpenOrder = `order_id IN (SELECT id FROM service_orders WHERE ${isOpen})`;

/** Vehicles that are here, and the work on them. */
export const ordersWork: readonly Work[] = [
  function takeVehicleIn(store, random) {
    // There are just four plates, `B 1 AB` to `B 4 AB`, so intakes soon repeat a plate, also
    // between devices.
    const plate = `B ${1 + random(4)} AB`;
    return store.call.workshop.postVehicleIntake(intake({ id: uuidV7(), plate, lines: [someLine(store, random)] }));
  },
  function changeOrder(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    const lines = store.database.selectAll<{ id: string }>('SELECT id FROM service_order_lines WHERE order_id = ?', [
      id,
    ]);
    // A line is removed in half of the cases, and not when it is the order's last. One is added in
    // the same call, so an order with two lines ends with three, or with two after a removal.
    const remove = lines.length > 1 && random(2) === 0 ? [oneOf(random, lines).id] : [];
    return store.call.serviceOrders.changeOrderLines(id, { add: [someLine(store, random)], remove });
  },
  function changeOrderLine(store, random) {
    const { id, order_id } = some(store, random, 'service_order_lines', ofOpenOrder);
    // All three candidates are built before one is chosen, so this step needs a user even when the
    // quantity or price is what changes.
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
    // The row's columns are narrowed to the fields that can be edited. All five are sent, with the
    // new colour or note replacing the old one.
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
    // Draws from the same four plates as the intake, so the corrected plate may be the vehicle's
    // own or one that another vehicle has.
    return store.call.serviceOrders.correctPlate(id, `B ${1 + random(4)} AB`);
  },
  function shareWork(store, random) {
    const { id, order_id } = some(store, random, 'service_order_lines', ofOpenOrder);
    return store.call.workshop.splitLine(order_id, id, some(store, random, 'users').id);
  },
  function moveOrderOn(store, random) {
    const order = some(store, random, 'service_orders', isOpen);
    // Offers just the moves that the order rules allow from this status and for this kind of
    // order, so the chosen status is a permitted next one.
    const status = oneOf(random, nextStatuses(order.status, order.kind));
    return store.call.serviceOrders.changeServiceOrderStatus(order.id, status);
  },
  function askCustomer(store, random) {
    const { id, order_id } = some(store, random, 'service_order_lines', ofOpenOrder);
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
    const { id, order_id, special_order } = some(store, random, 'service_order_lines', ofOpenOrder);
    // The line's own flag decides the step: where `special_order` is 1 the part is marked as
    // arrived, otherwise it is ordered, without a supplier or an expected date.
    return special_order === 1
      ? store.call.workshop.markSpecialPartArrived(order_id, id)
      : store.call.workshop.orderSpecialPart(order_id, id, { supplierId: null, eta: null });
  },
  async function handVehicleOver(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    // Tries the statuses in working order, so an order in an early status climbs as far as its
    // rules allow, and statuses that its kind does not have are skipped.
    for (const status of ['ESTIMATE', 'APPROVED', 'IN_PROGRESS', 'READY'] as const) {
      // Read again in each round, because the change in the round before has altered the status
      // that the next check depends on.
      const order = getServiceOrderRow(store.database, id);
      // An order that is already READY passes all four rounds untouched, even if its next statuses
      // include an earlier one.
      if (order.status !== 'READY' && nextStatuses(order.status, order.kind).includes(status)) {
        await store.call.serviceOrders.changeServiceOrderStatus(id, status);
      }
    }
    // Must be done before the pickup below, so it is awaited, as are the status changes.
    await finishNewWork(store, id);
    const excessMethod = oneOf(random, ['STORE_CREDIT', 'CASH', 'TRANSFER'] as const);
    // The amount is random, 1000 to 100000, and not taken from the order's total, so it can be too
    // little or too much. Paying later is allowed in one draw of four, and `excessMethod` varies
    // as well.
    const request = pickup(thousands(random, 100), { allowPayLater: random(4) === 0, excessMethod });
    return store.call.serviceOrders.pickUpOrder(id, request);
  },
  function claimWarranty(store, random) {
    const { id, order_id } = some(store, random, 'service_order_lines', 'warranty_until_date IS NOT NULL');
    // The condition names one id, so `some` serves as a lookup of the line's own order, whatever
    // its status. The vehicle comes from that order's workshop details.
    const { vehicleId } = workshopDetails(some(store, random, 'service_orders', `id = '${order_id}'`));
    const claim = { vehicleId: String(vehicleId), lineIds: [id], problem: 'Masih bunyi', odometer: null };
    return store.call.workshop.createWarrantyClaim(claim);
  },
  function sendOrderOn(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    // Without a second outlet there is nowhere to send the order, so one is added first.
    if (!isThere(store, 'locations', 'is_default = 0')) addOutlet(store, 'Bekasi');
    const outlet = some(store, random, 'locations', 'is_default = 0');
    return store.call.serviceOrders.sendOrderTransfer(id, outlet.id, 'Alatnya di sana');
  },
  async function inspectVehicle(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    const pointKey = oneOf(random, ['tires', 'battery']);
    const grade = oneOf(random, ['OK', 'URGENT'] as const);
    // The grades must be stored before the findings are turned into an estimate, hence the await.
    await store.call.workshop.saveInspectionGrades(id, [{ pointKey, grade, note: `${random(9)}` }]);
    return store.call.workshop.findingsToEstimate(id);
  },
  function cancelOrder(store, random) {
    const { id } = some(store, random, 'service_orders', isOpen);
    const cancellation = { reason: 'Tidak jadi', refundMethod: oneOf(random, ['CASH', 'TRANSFER']), approval: null };
    return store.call.workshop.cancelWorkshopOrder(id, cancellation);
  },
];
