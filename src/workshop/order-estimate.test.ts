import { beforeEach, expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine } from '../testing/test-orders.ts';
import { addGoods, unitId } from '../testing/test-products.ts';
import { addSupplier } from '../testing/test-purchases.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { OrderEstimate } from './order-estimate.ts';

let store: TestStore;
let mechanicId: string;
beforeEach(() => {
  store = openWorkshop();
  mechanicId = addStaff(store, 'Joko', 'PETUGAS');
});

const load = async (orderId: string): Promise<OrderEstimate> =>
  (await store.call.workshop.loadServiceOrder(orderId)).estimate;

test('each line offers what still fits it', async () => {
  const id = addOrder(store);
  const add = (description: string, change = {}) => addOrderLine(store, id, { description, ...change });
  const pads = addGoods(store, { name: 'Kampas' });
  add('open');
  add('free', { unit_price: 0 });
  add('hair', { qty_milli: 1 });
  add('part', { variant_id: pads });
  const wanted = { variant_id: pads, special_order: 1 };
  const ordered = { ...wanted, supplier_id: addSupplier(store) };
  addLineApproval(store, add('ordered', ordered), 'APPROVED');
  addLineApproval(store, add('wanted', wanted), 'APPROVED');
  addLineApproval(store, add('here', { ...wanted, part_arrived_at: '2026-01-01' }), 'APPROVED');
  addLineApproval(store, add('agreed'), 'APPROVED');
  addLineApproval(store, add('declined part', { variant_id: pads }), 'DECLINED');
  const { lines } = await load(id);
  expect(lines.map(({ line, actions }) => [line.description, ...actions])).toEqual([
    ['open', 'approve', 'decline', 'edit', 'staff', 'split', 'remove'],
    ['free', 'edit', 'staff', 'split', 'remove'],
    ['hair', 'approve', 'decline', 'edit', 'staff', 'remove'],
    ['part', 'approve', 'decline', 'edit', 'staff', 'order', 'remove'],
    ['ordered', 'decline', 'edit', 'staff', 'arrived'],
    ['wanted', 'decline', 'edit', 'staff', 'order', 'arrived'],
    ['here', 'decline', 'edit', 'staff'],
    ['agreed', 'decline', 'edit', 'staff', 'split'],
    ['declined part', 'approve', 'staff'],
  ]);
});

test('with their last work on an order, a mechanic’s parts go to whoever takes it over', async () => {
  const id = addOrder(store);
  const joko = { staff_user_id: mechanicId };
  const [first] = [addOrderLine(store, id, joko), addOrderLine(store, id, joko)];
  const pads = addOrderLine(store, id, { ...joko, variant_id: addGoods(store, { name: 'Kampas' }) });
  const alongWithEach = async () => (await load(id)).lines.map(({ partsAlong }) => partsAlong);
  expect(await alongWithEach()).toEqual([[], [], []]);
  addLineApproval(store, first, 'DECLINED');
  expect(await alongWithEach()).toEqual([[], [first, pads], []]);

  const ofNobody = addOrder(store);
  for (const variant_id of [null, null, addGoods(store, { name: 'Busi' })])
    addOrderLine(store, ofNobody, { variant_id });
  const [brakes, , plugs] = (await load(ofNobody)).lines.map(({ line }) => line.id) as [string, string, string];
  updateWhere(store.database, 'service_order_lines', { staff_user_id: mechanicId }, 'id = ?', [brakes]);
  expect((await load(ofNobody)).lines.map(({ partsAlong }) => partsAlong)).toEqual([[], [], []]);
  addLineApproval(store, brakes, 'DECLINED');
  expect((await load(ofNobody)).lines.map(({ partsAlong }) => partsAlong)).toEqual([[], [plugs], []]);
});

test('who changes a line reads in which unit it is counted whole', async () => {
  const id = addOrder(store);
  for (const code of ['pcs', 'l']) {
    addOrderLine(store, id, { variant_id: addGoods(store, { name: code, unitId: unitId(store, code) }) });
  }
  addOrderLine(store, id);
  expect((await load(id)).lines.map(({ wholeUnit }) => wholeUnit)).toEqual(['pcs', null, null]);
});

test('the estimate adds up what the customer may still pay, work and parts apart, with the tax on top', async () => {
  store.database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0');
  const id = addOrder(store);
  addOrderLine(store, id, { unit_price: 100_000 });
  addOrderLine(store, id, { unit_price: 50_000, variant_id: addGoods(store, { name: 'Kampas', sellPrice: 50_000 }) });
  addOrderLine(store, id, { unit_price: 0, needs_price: true });
  addLineApproval(store, addOrderLine(store, id, { unit_price: 900_000 }), 'DECLINED');
  expect((await load(id)).totals).toEqual({
    work: 100_000,
    parts: 50_000,
    differences: [{ label: 'PPN 11% (eksklusif)', amount: 16_500 }],
    total: 166_500,
  });
});

test('after the pickup the total is what was paid, and the rest of the way there is told', async () => {
  const id = addOrder(store, { status: 'READY' });
  addOrderLine(store, id, { unit_price: 100_000 });
  await store.call.serviceOrders.pickUpOrder(id, {
    payments: [{ method: 'CASH', amount: 90_000 }],
    allowPayLater: false,
    discount: { discount: { type: 'AMOUNT', value: 10_000 }, reason: 'Langganan' },
    useQuota: true,
    excessMethod: 'CASH',
    idempotencyKey: 'pickup-1',
    supervisorCredentials: null,
  });
  expect((await load(id)).totals).toEqual({
    work: 100_000,
    parts: 0,
    differences: [{ label: 'Diskon', amount: -10_000 }],
    total: 90_000,
  });

  // Comes from a phone that hadn't heard of the pickup.
  addOrderLine(store, id, { unit_price: 40_000 });
  store.database.execute('UPDATE sales SET refunded_total = 45000');
  expect((await load(id)).totals).toMatchObject({
    differences: [
      { label: 'Diskon', amount: -10_000 },
      { label: 'Retur', amount: -45_000 },
      { label: 'Berubah setelah dibayar', amount: -40_000 },
    ],
    total: 45_000,
  });
});

test('what another phone brings after the pickup, without a yes, isn’t shown as billed', async () => {
  const id = orderWithLine({ status: 'PICKED_UP' }, 'APPROVED');
  addOrderLine(store, id);
  const { lines, question } = await load(id);
  expect(lines.map(({ decision }) => decision?.text)).toEqual(['Disetujui · di tempat', 'Menunggu keputusan']);
  expect(question).toBeNull();
});

function orderWithLine(change: RowChange<'service_orders'> = {}, decision?: 'APPROVED'): string {
  const id = addOrder(store, change);
  const line = addOrderLine(store, id);
  if (decision) addLineApproval(store, line, decision);
  return id;
}

type Offer = { canChange: boolean; canNoteFinding: boolean; asks: boolean };

test.each<[string, () => string, owner: Offer, mechanic: Offer]>([
  [
    'a vehicle that has just come in',
    () => orderWithLine(),
    { canChange: true, canNoteFinding: false, asks: true },
    { canChange: false, canNoteFinding: true, asks: false },
  ],
  [
    'work in progress that was agreed to',
    () => orderWithLine({ status: 'IN_PROGRESS' }, 'APPROVED'),
    { canChange: true, canNoteFinding: true, asks: false },
    { canChange: false, canNoteFinding: true, asks: false },
  ],
  [
    'a warranty claim, where no customer decides and nothing is found besides',
    () => orderWithLine({ kind: 'WARRANTY' }),
    { canChange: true, canNoteFinding: false, asks: false },
    { canChange: false, canNoteFinding: false, asks: false },
  ],
  [
    'an order that is paid already',
    () => orderWithLine({ prepaid_sale_id: 'sale' }),
    { canChange: false, canNoteFinding: false, asks: false },
    { canChange: false, canNoteFinding: false, asks: false },
  ],
  [
    "another outlet's order",
    () => orderWithLine({ location_id: addOutlet(store, 'Depok') }),
    { canChange: false, canNoteFinding: false, asks: false },
    { canChange: false, canNoteFinding: false, asks: false },
  ],
])('what can be done about %s', async (_, makeOrder, owner, mechanic) => {
  const id = makeOrder();
  const offerOf = ({ canChange, canNoteFinding, question }: OrderEstimate) => ({
    canChange,
    canNoteFinding,
    asks: question !== null,
  });
  const own = await load(id);
  expect(offerOf(own)).toEqual(owner);
  expect(own.lines[0]?.actions.length === 0).toBe(!owner.canChange);
  workAs(store, mechanicId);
  expect(offerOf(await load(id))).toEqual(mechanic);
  expect((await load(id)).totals).toBeNull();
});

test('what a mechanic finds waits until somebody says what it is and costs, and then for the customer', async () => {
  const { recordFinding } = store.call.workshop;
  const ownerId = store.context.session.userId;
  const id = addOrder(store, { status: 'IN_PROGRESS' });
  workAs(store, mechanicId);
  await expect(recordFinding(id, ' ab ')).rejects.toThrow('Tulis temuan (minimal 3 huruf)');
  await recordFinding(id, ' Ban gundul ');
  await expect(recordFinding(addOrder(store, { kind: 'WARRANTY' }), 'Ban gundul')).rejects.toThrow(
    'Temuan hanya untuk order bengkel',
  );
  workAs(store, ownerId);
  const { lines, question } = await load(id);
  expect(lines).toMatchObject([
    { line: { description: 'Ban gundul', staff_user_id: mechanicId }, decision: { text: 'Perlu harga' } },
  ]);
  expect(question).toBeNull();

  const finding = String(lines[0]?.line.id);
  const tyre = addGoods(store, { name: 'Ban Vario', sellPrice: 180_000 });
  const { priceFinding } = store.call.workshop;
  await priceFinding(id, finding, [lineInput({ variantId: tyre })]);
  expect((await load(id)).lines).toMatchObject([
    { isPart: true, line: { id: finding, description: 'Ban Vario', unit_price: 180_000, staff_user_id: mechanicId } },
  ]);
  await expect(priceFinding(id, finding, [lineInput({ variantId: tyre })])).rejects.toThrow('sudah diberi harga');
});
