import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../../src/core/database/rows.ts';
import { sendNewPhotos } from '../../src/core/photos/photo-housekeeping.ts';
import { getServiceOrderRow, serviceOrderLines } from '../../src/service_orders/order-records.ts';
import { orderPhotoKind } from '../../src/service_orders/photos/order-photo-kind.ts';
import { workshopDetails } from '../../src/service_orders/workshop-details.ts';
import { saveWorkshopSettings } from '../../src/store/workshop-settings.ts';
import { type Device, SyncedDevices } from '../../src/testing/synced-devices.ts';
import { addCustomer } from '../../src/testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../../src/testing/test-orders.ts';
import { type TestSale, takeBack } from '../../src/testing/test-sales.ts';
import { addStaff } from '../../src/testing/test-staff.ts';
import { approvalNoticeText } from '../../src/workshop/estimates/link-answers.ts';
import { readSettings } from '../settings.ts';
import { subscriptionTo } from '../testing/subscription.ts';
import { database } from '../testing/test-database.ts';
import { openStore, startServer, TestDevice } from '../testing/test-server.ts';
import { createOrderPages } from './routes.ts';
import { markOf } from './shown-estimate.ts';

const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };

let pages: ReturnType<typeof createOrderPages>;
let devices: SyncedDevices;
let counter: Device;
let order: string;
let oil: string;
let brakes: string;
beforeEach(async () => {
  // A visitor may open only so many.
  pages = createOrderPages({ database, settings: readSettings({ SECRET_KEY: 'k' }) });
  devices = new SyncedDevices();
  counter = await devices.begin();
  const { store } = counter;
  const customer_id = addCustomer(store, 'Siti <b>', { phone: '0812-3456-7890' });
  order = addOrder(store, { customer_id, details: { estimateRev: 4 } });
  oil = addOrderLine(store, order, { description: 'Oli <i>' });
  brakes = addOrderLine(store, order, { description: 'Rem', unit_price: 80_000 });
  await store.call.workshop.prepareEstimateSending(order, true);
  await devices.sync(counter);
});

const code = () => getServiceOrderRow(counter.store.database, order).track_code;
async function open(path = `/c/${code()}`, request: RequestInit = {}) {
  const answer = await pages.request(path, request, connection);
  return { status: answer.status, text: await answer.text() };
}
async function answer(form: [string, string][], page?: string) {
  const [, mark = ''] = /name="mark" value="(\w+)"/.exec(page ?? (await open()).text) ?? [];
  return open(undefined, { method: 'POST', body: new URLSearchParams([['mark', mark], ...form]) });
}
const yes: [string, string][] = [
  ['answer', 'ticked'],
  ['digits', '7890'],
];
const none: [string, string][] = [['answer', 'none']];
async function decisions() {
  await devices.sync(counter);
  return counter.store.database.selectAll(
    `SELECT line_id, decision, channel, estimate_rev, customer_name FROM service_order_approvals ORDER BY decision`,
  );
}

test('a customer sees the order and says what may be done, and the counter hears of it', async () => {
  const { text } = await open();
  expect(text).toContain('Bengkel Maju');
  expect(text).toContain('Oli &lt;i&gt;');
  expect(text).toContain('Rp130.000');
  expect(text).not.toContain('Siti');
  await devices.on(counter, () => counter.store.call.sync.sendPushToken(subscriptionTo('counter')));
  const pushService = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(null, { status: 201 }));
  expect(await answer([...yes, ['approved', brakes]])).toEqual({ status: 303, text: '' });

  const known = { channel: 'LINK', estimate_rev: 4, customer_name: 'Siti <b>' };
  const answered = [
    { line_id: brakes, decision: 'APPROVED', ...known },
    { line_id: oil, decision: 'DECLINED', ...known },
  ];
  expect(await decisions()).toEqual(answered);
  await expect.poll(() => pushService).toHaveBeenCalledOnce();
  const { call } = counter.store;
  expect(await call.workshop.newestLinkAnswer()).not.toBeNull();
  const notices = await call.workshop.newLinkApprovalNotices();
  expect(notices.map(approvalNoticeText)).toEqual(['Siti <b> menyetujui 1 dari 2 item (WO-1)']);
  const { events, road } = await call.workshop.loadServiceOrder(order);
  expect([events[0]?.note, road.steps]).toEqual(['Keputusan pelanggan (lewat tautan): 1 setuju, 1 tolak', ['start']]);
  const after = await open();
  expect(after.text).toContain('jawaban Anda sudah kami terima');
  expect(after.text).not.toContain('<form');
  // A second tap on the button says the same; who comes later with another answer hears that it doesn't count.
  expect((await answer([...yes, ['approved', brakes]], text)).status).toBe(303);
  const late = await answer([...yes, ['approved', oil]], text);
  expect(late).toMatchObject({ status: 409, text: expect.stringContaining('Jawaban Anda tidak dihitung') });
  expect(await decisions()).toEqual(answered);
});

test('what the counter has noted meanwhile isn’t asked again, and stays', async () => {
  const { text } = await open();
  const { call } = counter.store;
  await devices.on(counter, () =>
    call.workshop.recordLineDecisions(order, [{ lineId: oil, decision: 'DECLINED' }], 'PHONE'),
  );
  await devices.sync(counter);
  expect((await answer([...yes, ['approved', oil]], text)).text).toContain('tidak dihitung');
  expect((await answer([...none, ['digits', '7890']], text)).text).toContain('Estimasi sudah berubah');
  expect((await answer([...none, ['digits', '7890']])).status).toBe(303);
  expect((await answer([...none, ['digits', '7890']], text)).status).toBe(303);
});

test('work that two mechanics share is one question, also on a page from before, and the answer holds for each half', async () => {
  const { text } = await open();
  const { call, database } = counter.store;
  const lines = () => serviceOrderLines(database, order);
  const amounts = async () => {
    await devices.sync(counter);
    return [...(await open()).text.matchAll(/<\/td>\s*<td>(.*?)<\/td>/g)].map(([, amount]) => amount);
  };
  await devices.on(counter, () => call.workshop.splitLine(order, oil, null));
  const half = String(lines().find(({ id }) => ![oil, brakes].includes(id))?.id);
  await devices.on(counter, () => call.workshop.splitLine(order, half, addStaff(counter.store, 'Budi', 'PETUGAS')));
  expect(await amounts()).toEqual(['Rp50.000', 'Rp80.000', 'Rp130.000']);
  // Version 0.3.6 asked about each half.
  const former = `name="mark" value="${lines().map(markOf).join('_')}"`;
  expect((await answer([...yes, ['approved', oil]], former)).text).toContain('Estimasi sudah berubah');
  await answer([...yes, ['approved', brakes]], text);
  expect(await amounts()).toEqual(['Tidak dikerjakan', 'Rp80.000', 'Rp80.000']);
  expect((await decisions()).map(({ line_id }) => line_id === brakes)).toEqual([true, false, false, false]);
});

test('what an inspection proposes besides the same work is a question of its own', async () => {
  const id = '02bb3951-4e29-87b9-b5a5-e428a8545bc7';
  addOrderLine(counter.store, order, { id, description: 'Rem', unit_price: 80_000, created_at: '2026-03-03' });
  await devices.sync(counter);
  expect((await open()).text.match(/type="checkbox"/g)).toHaveLength(3);
});

test('who agrees to more work once the vehicle stands ready doesn’t come before that is done', async () => {
  const { call, database } = counter.store;
  await devices.on(counter, () => call.workshop.approveEstimate(order));
  await devices.on(counter, () => call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS'));
  await devices.on(counter, () => call.serviceOrders.changeServiceOrderStatus(order, 'READY'));
  await devices.sync(counter);
  const total = /<td>Total\s*<\/td>/;
  expect((await open()).text).toMatch(total);
  expect((await open()).text).toContain('Silakan diambil');
  const mirror = addOrderLine(counter.store, order, { description: 'Spion' });
  await devices.sync(counter);
  // What was kept of the bill rests on the same lines as before.
  expect((await open()).text).not.toMatch(total);
  await answer([...yes, ['approved', mirror]]);
  const { text } = await open();
  expect(text).toContain('jawaban Anda sudah kami terima');
  expect(text).toContain('Tunggu kabar bengkel');
  await devices.sync(counter);
  expect(getServiceOrderRow(database, order).status).toBe('READY');
});

test('what is done and billed can’t be refused any more by who was never asked, also once there is more to do', async () => {
  const { call, database } = counter.store;
  // Free work begins without a word of the customer.
  updateWhere(database, 'service_order_lines', { unit_price: 0 }, 'order_id = ?', [order]);
  await devices.on(counter, () => call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS'));
  addOrderLine(counter.store, order, { description: 'Kampas rem', unit_price: 200_000 });
  await devices.on(counter, () => call.serviceOrders.changeServiceOrderStatus(order, 'READY'));
  await devices.sync(counter);
  const { text } = await open();
  expect(text).toContain('Silakan diambil');
  expect(text).not.toContain('Tolak semua');
  expect((await call.workshop.loadServiceOrder(order)).estimate.question).toBeNull();
  expect((await call.workshop.loadWorkshopHome()).jobs).toMatchObject({ ready: 1, awaitingApproval: 0 });
  const mirror = addOrderLine(counter.store, order, { description: 'Spion' });
  await devices.sync(counter);
  const { text: question } = await open();
  expect([...question.matchAll(/name="approved" value="(.*?)"/g)].map(([, id]) => id)).toEqual([mirror]);
  expect(question).toMatch(
    /Yang ditanyakan.*Rp50\.000.*Total servis jadi.*Rp250\.000.*Kampas rem<small>Sudah dikerjakan/s,
  );
  await answer([...none, ['digits', '7890']]);
  // Nobody has said yes to what was done.
  expect(await decisions()).toMatchObject([{ channel: 'DONE', customer_name: null }, { customer_name: 'Siti <b>' }]);
  expect((await call.workshop.newLinkApprovalNotices()).map(approvalNoticeText)).toEqual([
    'Siti <b> menyetujui 0 dari 1 item (WO-1)',
  ]);
  const bill = await call.serviceOrders.loadPickupBill(order, { discount: null, useQuota: true });
  expect(bill.total).toBe(200_000);
  const other = addCustomer(counter.store, 'Budi', { phone: '0813-1111-2222' });
  await devices.on(counter, () => call.serviceOrders.changeOrderCustomer(order, other));
  expect((await call.workshop.loadServiceOrder(order)).estimate.question?.awaiting).toEqual([mirror]);
});

test('who agrees to a new price only once the vehicle stands ready doesn’t come before somebody says that it is done', async () => {
  const { call, database } = counter.store;
  updateWhere(database, 'service_order_lines', { unit_price: 0 }, 'id = ?', [oil]);
  await devices.on(counter, async () => {
    await call.workshop.approveEstimate(order);
    await call.serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS');
    await call.serviceOrders.changeOrderLines(order, { change: [{ id: brakes, unitPrice: 90_000 }] });
    await call.serviceOrders.changeServiceOrderStatus(order, 'READY');
  });
  await devices.sync(counter);
  await answer([...yes, ['approved', brakes]]);
  expect((await open()).text).toContain('Tunggu kabar bengkel');
});

test('who can fetch a vehicle without a part reads so in the message and on the page, until it is here', async () => {
  const { store } = counter;
  const { serviceOrders, workshop } = store.call;
  await devices.on(counter, () => workshop.approveEstimate(order));
  await devices.on(counter, () => serviceOrders.changeServiceOrderStatus(order, 'IN_PROGRESS'));
  updateWhere(store.database, 'service_order_lines', { special_order: 1 }, 'id = ?', [brakes]);
  const lineId = addOrderLine(store, order, { description: 'Ban, belum disetujui', special_order: 1 });
  const outcome = await devices.on(counter, () => serviceOrders.changeServiceOrderStatus(order, 'READY'));
  expect(outcome?.notice?.text).toContain('\nPart menyusul: Rem\n');
  await devices.on(counter, () => workshop.recordLineDecisions(order, [{ lineId, decision: 'DECLINED' }], 'PHONE'));
  const page = async () => {
    await devices.sync(counter);
    return (await open()).text;
  };
  expect(await page()).toContain('<p>Part menyusul: Rem</p>');
  await devices.on(counter, () => workshop.markSpecialPartArrived(order, brakes));
  expect(await page()).not.toContain('menyusul');
  // Version 0.2.8 notes neither that a part was fitted nor what was done.
  updateWhere(store.database, 'service_order_lines', { part_arrived_at: null }, 'id = ?', [brakes]);
  expect(await page()).toContain('menyusul');
  await database.query(
    "UPDATE changes SET data = (data::jsonb - 'done_milli')::json WHERE table_name = 'service_order_lines'",
  );
  expect(await page()).not.toContain('menyusul');
});

test('a yes holds for the price that the page showed, and for whoever gave it', async () => {
  const { call } = counter.store;
  const { text } = await open();
  await devices.on(counter, () =>
    call.serviceOrders.changeOrderLines(order, { change: [{ id: brakes, unitPrice: 95_000 }] }),
  );
  const agreeToAll = [...yes, ['approved', oil], ['approved', brakes]] satisfies [string, string][];
  expect((await answer(agreeToAll, text)).status).toBe(303);
  const asked = async () => {
    await devices.sync(counter);
    await devices.sync(counter);
    return [...(await open()).text.matchAll(/name="approved" value="(.*?)"/g)].map(([, id]) => id);
  };
  expect(await asked()).toEqual([brakes]);
  expect((await open()).text).toContain('semula Rp80.000');
  const other = addCustomer(counter.store, 'Budi', { phone: '0813-1111-2222' });
  await devices.on(counter, () => call.serviceOrders.changeOrderCustomer(order, other));
  expect(await asked()).toEqual([oil, brakes]);
  expect((await open()).text).not.toContain('semula');
});

test('the page names the bill that the customer was told, until something changes, and then each warranty', async () => {
  const { call, context, database } = counter.store;
  const discount = { type: 'AMOUNT', value: 10_000 };
  updateWhere(database, 'service_orders', { details_json: JSON.stringify({ vehicleId: 'v', discount }) }, '1', []);
  const rows = async () => {
    await devices.sync(counter);
    const cells = [...(await open()).text.matchAll(/<td>(.*?)<\/td>\s*<td>(.*?)<\/td>/gs)];
    return cells.map(([, label, value]) => `${label?.replace(/<.*?>/g, ' ').trim()}: ${value}`).slice(2);
  };
  const pay = (amount: number) => call.serviceOrders.receiveDownPayment(order, { amount, method: 'TRANSFER' });
  await devices.on(counter, () => pay(20_000));
  await devices.on(counter, () => call.workshop.approveEstimate(order));
  expect(await rows()).toEqual(['Total: Rp130.000']);
  for (const status of ['IN_PROGRESS', 'READY'] as const) {
    await devices.on(counter, () => call.serviceOrders.changeServiceOrderStatus(order, status));
  }
  const reduced = ['Total: Rp130.000', 'Diskon: -Rp10.000', 'Total tagihan: Rp120.000', 'DP: Rp20.000'];
  expect(await rows()).toEqual([...reduced, 'Sisa bayar: Rp100.000']);
  await devices.on(counter, () => pay(30_000));
  expect(await rows()).toEqual(['Total: Rp130.000']);
  saveWorkshopSettings(context, { warranty: { MOTOR: { days: 7, km: 0 }, CAR: { days: 7, km: 0 } } });
  await devices.on(counter, () => call.serviceOrders.pickUpOrder(order, pickup(70_000)));
  expect(await rows()).toEqual([...reduced.slice(0, 3), 'Dibayar: Rp120.000']);
  expect((await open()).text).toMatch(/Oli &lt;i&gt;<small>Garansi s.d. \d\d\/03\/2026/);
  const [sold] = database.selectAll<{ id: string; sale_id: string }>(
    'SELECT id, sale_id FROM sale_items ORDER BY rowid',
  );
  const { id, sale_id: saleId } = sold as NonNullable<typeof sold>;
  await devices.on(counter, () => takeBack(counter.store, { saleId, itemIds: [id] } as TestSale, { 0: 1000 }));
  expect(await rows()).toEqual([...reduced.slice(0, 2), 'Retur: -Rp46.154', 'Total tagihan: Rp73.846']);
  expect((await open()).text).not.toMatch(/Oli &lt;i&gt;<small>Garansi/);
});

test.each([
  { who: 'still owes a part', paid: 10_000, told: {} },
  // As version 0.3.0 keeps it.
  {
    who: 'paid everything, of which the phone says no more than the deposit',
    paid: 110_000,
    told: { mode: 'DEPOSIT', status: 'PARTIAL', paidAmount: 20_000 },
  },
])('who $who reads no sums of payment after the pickup', async ({ paid, told }) => {
  const { call, database } = counter.store;
  await devices.on(counter, () => call.serviceOrders.receiveDownPayment(order, { amount: 20_000, method: 'TRANSFER' }));
  await devices.on(counter, () => call.workshop.approveEstimate(order));
  for (const status of ['IN_PROGRESS', 'READY'] as const) {
    await devices.on(counter, () => call.serviceOrders.changeServiceOrderStatus(order, status));
  }
  await devices.on(counter, () => call.serviceOrders.pickUpOrder(order, pickup(paid, { allowPayLater: true })));
  const kept = JSON.parse(String(getServiceOrderRow(database, order).told_bill));
  updateWhere(database, 'service_orders', { told_bill: JSON.stringify({ ...kept, ...told }) }, '1', []);
  await devices.sync(counter);
  const { text } = await open();
  expect(text).toContain('Sudah diambil');
  expect(text).not.toMatch(/<td>(DP|Dibayar|Sisa bayar)<\/td>/);
});

test('a cancelled order asks for no money', async () => {
  const { call } = counter.store;
  await devices.on(counter, () =>
    call.workshop.cancelWorkshopOrder(order, { reason: 'Batal', refundMethod: null, approval: null }),
  );
  await devices.sync(counter);
  expect((await open()).text).not.toMatch(/Rp\d/);
});

test('an answer to an estimate that has changed since is refused, and the new one shown', async () => {
  const { text } = await open();
  const { call, database } = counter.store;
  await devices.on(counter, () =>
    call.serviceOrders.changeOrderLines(order, { change: [{ id: brakes, unitPrice: 90_000 }] }),
  );
  await devices.sync(counter);
  expect(workshopDetails(getServiceOrderRow(database, order)).estimateRev).toBe(5);
  const refused = await answer([...yes, ['approved', oil]], text);
  expect(refused.status).toBe(409);
  expect(refused.text).toContain('Estimasi sudah berubah');
  expect(refused.text).toContain('Rp140.000');
  expect(await decisions()).toEqual([]);
});

test.each([
  ['Asia/Makassar', '16:30 WITA'],
  ['Asia/Atlantis', '15:30 WIB'],
])('an outlet in %s promises its vehicles for %s, unless a part comes later', async (timezone, time) => {
  const { database } = counter.store;
  database.execute('UPDATE locations SET timezone = ?', [timezone]);
  database.execute("UPDATE service_orders SET promised_at = '2026-01-05T08:30:00.000Z'");
  const page = async (part_eta: string) => {
    updateWhere(database, 'service_order_lines', { special_order: 1, part_eta }, 'id = ?', [brakes]);
    await devices.sync(counter);
    return (await open()).text;
  };
  expect(await page('2026-01-05')).toContain(time);
  expect(await page('2026-01-06')).not.toContain(time);
});

test('what a customer has just declined stays so: the counter reads it before it answers for them', async () => {
  await answer([['digits', '7890'], ...none]);
  const { workshop } = counter.store.call;
  await expect(workshop.approveEstimate(order)).rejects.toThrow(
    'Keputusan pelanggan (lewat tautan): 0 setuju, 2 tolak. Baru saja masuk',
  );
  await expect(workshop.recordLineDecisions(order, [{ lineId: oil, decision: 'APPROVED' }], 'PHONE')).rejects.toThrow(
    'Tulis alasan mengubah keputusan',
  );
  expect(getServiceOrderRow(counter.store.database, order).status).toBe('ESTIMATE');
});

test('customers are asked to call while no phone of the shop would hear their answer', async () => {
  const no: [string, string][] = [...none, ['digits', '7890']];
  const { text } = await open();
  await devices.on(counter, ({ call }) => call.sync.disableSync());
  for (const page of [await open(), await answer(no, text)]) {
    expect(page.text).toContain('Hubungi bengkel untuk kabar terbaru');
    expect(page.text).not.toContain('<form');
  }
  await devices.on(counter, ({ call }) => call.sync.enableSync('H1'));
  expect(await decisions()).toEqual([]);
  expect((await answer(no)).status).toBe(303);
  // Phones that were lost say nothing.
  devices.time += 29 * 86_400_000;
  vi.setSystemTime(devices.time);
  expect((await open()).text).toContain('Hubungi bengkel untuk kabar terbaru');
});

test('a link shows the shop’s newest store, but nothing that a stranger puts under its code', async () => {
  const putOrder = async (id: string, number: string) => {
    const data = { id, number, status: 'ESTIMATE', track_code: code(), details_json: '{}' };
    const change = { table: 'service_orders', id, op: 'UPSERT', updatedAt: '2026-01-01T00:00:00.000Z', data };
    await (await openStore(startServer())).ask('POST', 'sync/push', { changes: [change] });
  };
  devices.time += 60_000;
  vi.setSystemTime(devices.time);
  await putOrder(order, 'WO-ANEW');
  expect((await open()).text).toContain('WO-ANEW');
  await putOrder('o1', 'WO-STRANGE');
  expect(await open()).toMatchObject({ status: 404, text: expect.stringContaining('hubungi bengkel') });
});

test('an order that nobody could read says so, and asks nothing', async () => {
  const device = new TestDevice(startServer(), counter.store.services.serverAccess.apiToken() ?? '');
  const addLines = (length: number, description: string) => {
    const changes = Array.from({ length }, (_, line) => ({
      ...{ table: 'service_order_lines', id: `l${line}`, op: 'UPSERT', updatedAt: '2026-01-01T00:00:00.000Z' },
      data: { id: `l${line}`, order_id: order, description },
    }));
    return device.ask('POST', 'sync/push', { changes });
  };
  for (const [lines, description] of [
    [2, '<'.repeat(600_000)],
    [799, ''],
  ] as const) {
    await addLines(lines, description);
    const { text } = await open();
    expect(text).toContain('terlalu panjang');
    expect(text).toContain('Bengkel Maju');
    expect(text).not.toMatch(/<form|Oli/);
  }
});

test('a free service that isn’t taken off yet is told with each total that it belongs to', async () => {
  const { call, database } = counter.store;
  const notes = async () => {
    await devices.sync(counter);
    return (await open()).text.match(/Total[^/]*<small>belum dipotong servis gratis/g);
  };
  expect(await notes()).toBeNull();
  updateWhere(database, 'service_orders', { details_json: '{"freeService":true}' }, 'id = ?', [order]);
  expect(await notes()).toEqual([expect.stringContaining('Total semua')]);
  await devices.on(counter, () => call.workshop.approveEstimate(order));
  addOrderLine(counter.store, order, { description: 'Spion' });
  expect(await notes()).toEqual([expect.stringContaining('Total servis jadi'), expect.not.stringContaining('semua')]);
});

test('the page of an order at a branch without an address doesn’t name that of the main shop', async () => {
  const { database } = counter.store;
  const page = async (statement: string) => {
    database.execute(statement);
    await devices.sync(counter);
    return (await open()).text;
  };
  expect(await page("UPDATE business_profile SET address = 'Jl. Melati 1'")).toContain('Jl. Melati 1');
  expect(await page('UPDATE locations SET is_default = 0')).not.toContain('Jl. Melati 1');
});

test('prices without their tax are called so', async () => {
  const untaxed = 'belum termasuk pajak';
  expect((await open()).text).not.toContain(untaxed);
  counter.store.database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0');
  await devices.sync(counter);
  expect((await open()).text).toContain(untaxed);
});

test.each([
  ['nobody guesses the phone number, and an hour later its owner can answer', 61],
  ['a clock that is set back by a day keeps nobody waiting for as long', -24 * 60],
])('%s', async (_, minutes) => {
  const guess = async (digits: string) => {
    const { status, text } = await answer([...none, ['digits', digits]]);
    return [status, /role="alert">.*?(Sisa \d|satu jam)/s.exec(text)?.[1]];
  };
  for (const left of [4, 3, 2, 1]) expect(await guess('0000')).toEqual([403, `Sisa ${left}`]);
  expect(await guess('0000')).toEqual([403, 'satu jam']);
  expect(await guess('7890')).toEqual([429, 'satu jam']);
  expect(await decisions()).toEqual([]);
  vi.setSystemTime(Date.now() + minutes * 60_000);
  expect(await guess('7890')).toEqual([303, undefined]);
});

test('photos are shown as far as the shop lets its customers see them', async () => {
  const { call, context, database, services } = counter.store;
  const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 1]);
  await call.serviceOrders.addOrderPhoto(order, jpeg);
  await call.serviceOrders.addOrderPhoto(order, jpeg, { stage: 'FINDING' });
  const photoStatus = async () => {
    await devices.sync(counter);
    const photos = database.selectAll<{ id: string }>('SELECT id FROM service_order_photos ORDER BY kind DESC');
    return Promise.all(photos.map(async ({ id }) => (await open(`/c/${code()}/photos/${id}`)).status));
  };
  expect(await photoStatus()).toEqual([404, 404]);
  await sendNewPhotos(services, [orderPhotoKind]);
  expect(await photoStatus()).toEqual([200, 404]);
  saveWorkshopSettings(context, { photosOnLink: false });
  expect(await photoStatus()).toEqual([404, 404]);
});

test.each(['/c/none', '/c/%00', '/c/x%00/photos/a'])('no order is at %s', async (path) => {
  expect((await open(path)).status).toBe(404);
});
