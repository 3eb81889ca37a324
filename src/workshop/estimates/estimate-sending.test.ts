import { beforeEach, expect, test } from 'vitest';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { writeSetting } from '../../core/settings.ts';
import { setSyncFlag } from '../../core/sync-settings.ts';
import { getServiceOrderRow } from '../../service_orders/order-records.ts';
import { saveWorkshopSettings, workshopSettings } from '../../store/workshop-settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine } from '../../testing/test-orders.ts';
import { syncAs } from '../../testing/test-outlets.ts';
import { addService } from '../../testing/test-products.ts';
import { addStaff, roleIdOf, workAs } from '../../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';

let store: TestStore;
let order: string;
beforeEach(() => {
  store = openWorkshop();
  const customer = addCustomer(store, 'Siti', { phone: '0812-3456-7890' });
  order = addOrder(store, { customer_id: customer, track_code: 'abc' });
  addOrderLine(store, order, { description: 'Oli', qty_milli: 1500, unit_price: 49_999 });
});

const send = (withLink = true) => store.call.workshop.prepareEstimateSending(order, withLink);
const events = () => store.database.selectAll('SELECT status, channel, note FROM service_order_events ORDER BY rowid');

test('the first estimate asks for everything and moves the order on', async () => {
  syncAs(store, 'H1');
  expect(await send()).toEqual({
    text: [
      'Halo Siti,',
      'Estimasi servis kendaraan *B 1234 XYZ* (nomor order *WO-1*) di Bengkel Maju:',
      '- Oli (1,5): Rp74.999',
      'Total: Rp74.999',
      'Lihat rincian & foto, lalu setujui atau tolak per item di sini: https://server.test/c/abc',
      'Untuk keamanan, isi 4 angka terakhir nomor HP Anda saat menyetujui.',
      'Terima kasih.',
    ].join('\n'),
    phone: '0812-3456-7890',
    queued: false,
  });
  expect(events()).toEqual([
    { status: 'ESTIMATE', channel: null, note: 'Diterima → Estimasi' },
    { status: null, channel: 'WHATSAPP', note: 'Tautan persetujuan disiapkan ke 0812-3456-7890' },
  ]);
});

test('later estimates ask only for what is new, and a settled one lists what is billed', async () => {
  const [decided] = store.database.selectAll<{ id: string }>('SELECT id FROM service_order_lines');
  addLineApproval(store, String(decided?.id), 'APPROVED');
  const added = addOrderLine(store, order, { description: 'Rem', unit_price: 80_000 });
  const listed = async () => (await send(false)).text.split('\n').slice(1, -1);
  expect(await listed()).toEqual([
    'Tambahan pekerjaan kendaraan *B 1234 XYZ* (nomor order *WO-1*) di Bengkel Maju:',
    '- Rem: Rp80.000',
    'Total: Rp80.000',
    'Total servis jadi: Rp154.999',
    'Mohon balas *SETUJU* atau sebutkan item yang tidak ingin dikerjakan.',
  ]);
  addLineApproval(store, added, 'DECLINED');
  expect((await send()).text.split('\n').slice(1, -1)).toEqual([
    'Estimasi servis kendaraan *B 1234 XYZ* (nomor order *WO-1*) di Bengkel Maju:',
    '- Oli (1,5): Rp74.999',
    'Total: Rp74.999',
  ]);
});

test('a corrected price is called so, and a free service says why there is less to pay', async () => {
  const { call, context } = store;
  const tuneUp = addService(store, 'Tune up', 60_000);
  const line = addOrderLine(store, order, { description: 'Tune up', variant_id: tuneUp, unit_price: 60_000 });
  await call.workshop.approveEstimate(order);
  await call.serviceOrders.changeOrderLines(order, { change: [{ id: line, unitPrice: 70_000 }] });
  const listed = async () => (await send(false)).text.split('\n').slice(1, -2);
  expect(await listed()).toEqual([
    'Perubahan harga kendaraan *B 1234 XYZ* (nomor order *WO-1*) di Bengkel Maju:',
    '- Tune up: Rp70.000 (semula Rp60.000)',
    'Total: Rp70.000',
    'Total servis jadi: Rp144.999',
  ]);
  addOrderLine(store, order, { description: 'Rem', unit_price: 80_000 });
  saveWorkshopSettings(context, { stampCard: { ...workshopSettings(store.database).stampCard, freeMaxValue: 50_000 } });
  updateWhere(store.database, 'service_orders', { details_json: '{"freeService":true}' }, 'id = ?', [order]);
  expect(await listed()).toEqual([
    'Tambahan pekerjaan & perubahan harga kendaraan (nomor order *WO-1*) di Bengkel Maju:',
    '- Tune up: Rp70.000 (semula Rp60.000)',
    '- Rem: Rp80.000',
    'Servis gratis (kartu cap): -Rp50.000',
    'Total: Rp100.000',
    'Total servis jadi: Rp174.999',
  ]);
});

test('the customer is asked for what will be on the bill, also where tax comes on top', async () => {
  store.database.execute('UPDATE business_profile SET tax_rate_bps = 1100, tax_inclusive = 0');
  const total = async () => (await send(false)).text.split('\n').find((line) => line.startsWith('Total'));
  expect(await total()).toBe('Total (termasuk pajak): Rp83.249');
  const [decided] = store.database.selectAll<{ id: string }>('SELECT id FROM service_order_lines');
  addLineApproval(store, String(decided?.id), 'APPROVED');
  addOrderLine(store, order, { description: 'Rem', unit_price: 80_000 });
  expect(await total()).toBe('Total (termasuk pajak): Rp88.800');
});

test('a message counts on no promotion that may have ended by the pickup', async () => {
  const percentOff = { type: 'PERCENT_OFF', active: 1, created_at: 'now', updated_at: 'now' };
  insertRow(store.database, 'promotions', { ...percentOff, id: 'always', name: 'Hemat', value: 1000 });
  const limits = { ends_at: '2999-01-01', usage_limit: 9, days_of_week_json: '[0,1,2,3,4,5,6]', time_to: '24:00' };
  for (const [column, value] of Object.entries(limits)) {
    insertRow(store.database, 'promotions', { ...percentOff, id: column, name: column, value: 5000, [column]: value });
  }
  expect((await send(false)).text).toContain('Total: Rp67.499');
  updateWhere(store.database, 'service_orders', { status: 'READY' }, 'id = ?', [order]);
  expect((await store.call.serviceOrders.sendPickupNotice(order)).text).toContain('Total: Rp67.499');
  const { payment } = await store.call.serviceOrders.loadPickupBill(order, { discount: null, useQuota: true });
  expect(payment.billedTotal).toBe(37_499);
});

test('the store itself sends it where it can, also for those who may not see the number', async () => {
  syncAs(store, 'H1');
  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  const hidden = JSON.stringify(['services.operate', 'sales.checkout']);
  updateWhere(store.database, 'roles', { permissions_json: hidden }, 'id = ?', [roleIdOf(store, 'PETUGAS')]);
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  expect(await send()).toMatchObject({ phone: null, queued: true });
  expect(store.database.selectAll('SELECT "to", ref_id FROM outgoing_messages')).toEqual([
    { to: '6281234567890', ref_id: order },
  ]);
});

test('a link is offered once the server can show the page', async () => {
  const check = () => store.call.workshop.approvalLinkStatus(order);
  expect(await check()).toEqual({ hasLink: false, message: null });
  syncAs(store, 'H2');
  setSyncFlag(store.database, 'enabled', '1');
  updateWhere(store.database, 'service_orders', { track_code: null }, 'id = ?', [order]);
  store.database.execute('DELETE FROM sync_outbox');
  // The page gets its address with this question, and the server has yet to hear of it.
  expect(await check()).toEqual({
    hasLink: true,
    message: 'Estimasi belum terkirim ke server. Kirim saat online atau tandai persetujuan lewat telepon.',
  });
  expect(getServiceOrderRow(store.database, order).track_code).toHaveLength(8);
  store.database.execute('DELETE FROM sync_outbox');
  expect(await check()).toEqual({ hasLink: true, message: null });
  updateWhere(store.database, 'customers', { phone: ' ' }, "name = 'Siti'", []);
  expect(await check()).toEqual({ hasLink: false, message: null });
});
