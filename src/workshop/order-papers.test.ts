import { beforeEach, expect, test, vi } from 'vitest';
import { saveWorkshopSettings } from '../store/workshop-settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addGoods } from '../testing/test-products.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
let order: string;
beforeEach(() => {
  vi.setSystemTime(new Date(2026, 0, 5, 9));
  store = openWorkshop();
  const staff_user_id = addStaff(store, 'Joko', 'PETUGAS');
  const nextService = { date: '2026-03-05', km: 14_000, advice: 'Ganti ban' };
  order = addOrder(store, {
    status: 'READY',
    customer_id: addCustomer(store, 'Siti'),
    track_code: 'abc',
    promised_at: new Date(2026, 0, 5, 12).toISOString(),
    details: { vehicleId: 'v', odometer: 12_000, queueNo: '07', nextService },
  });
  const brakes = { description: 'Servis rem', unit_price: 10_000, qty_milli: 2_500, staff_user_id };
  const pads = { variant_id: addGoods(store, {}), description: 'Kampas rem', unit_price: 80_000, staff_user_id };
  for (const line of [brakes, pads]) addLineApproval(store, addOrderLine(store, order, line), 'APPROVED');
  addLineApproval(store, addOrderLine(store, order, { description: 'Ban' }), 'DECLINED');
});

const head = (title: string) => [
  'Bengkel Maju',
  '--------------------------------',
  title,
  'WO-1',
  'ANTREAN 07',
  'B 1234 XYZ',
  '--------------------------------',
];

test('the service receipt tells what was done, how it was paid and how long it is good for', async () => {
  saveWorkshopSettings(store.context, { warrantyTerms: 'Bawa nota ini.' });
  await store.call.serviceOrders.pickUpOrder(order, {
    payments: [{ method: 'CASH', amount: 90_000 }],
    allowPayLater: true,
    discount: { discount: { type: 'AMOUNT', value: 5_000 }, reason: 'Langganan' },
    useQuota: true,
    excessMethod: 'STORE_CREDIT',
    idempotencyKey: 'pickup-1',
    supervisorCredentials: null,
  });
  syncAs(store, 'H1');
  const { text } = await store.call.workshop.loadServiceReceipt(order);
  expect(text.split('\n').slice(0, -3)).toEqual([
    ...head('NOTA SERVIS'),
    'Pelanggan: Siti',
    'Tanggal: 05/01/2026 09:00',
    'KM masuk: 12.000 km',
    'No. transaksi: INV-20260105-0001',
    '--------------------------------',
    'JASA',
    'Servis rem',
    '2,5 x Rp10.000: Rp25.000',
    '  Mekanik: Joko',
    'Garansi s.d. 12.500 km atau 12/01/2026',
    '--------------------------------',
    'PART',
    'Kampas rem',
    '1 x Rp80.000: Rp80.000',
    '--------------------------------',
    'Total jasa: Rp25.000',
    'Total part: Rp80.000',
    'Total: Rp105.000',
    'Diskon: -Rp5.000',
    'Total tagihan: Rp100.000',
    'Dibayar: Rp90.000',
    'Sisa bayar: Rp10.000',
    '--------------------------------',
    'Bawa nota ini.',
    'Servis berikutnya: 14.000 km atau 05/03/2026',
    'Saran: Ganti ban',
    '--------------------------------',
    'Cek garansi (scan QR):',
    'https://server.test/c/abc',
    'Terima kasih.',
  ]);
});

test('a company that pays monthly reads on its receipt what it owes', async () => {
  const { serviceOrders, workshop } = store.call;
  await serviceOrders.pickUpOrder(order, pickup(0, { payments: [], allowPayLater: true }));
  expect((await workshop.loadServiceReceipt(order)).text).toContain('Total: Rp105.000\nSisa bayar: Rp105.000\n');
});

test('the job card lists what to do, with room for what is found', async () => {
  const { text } = await store.call.workshop.loadJobCard(order);
  expect(text.split('\n')).toEqual([
    ...head('PERINTAH KERJA (JOBCARD)'),
    'Diterima: 05/01/2026 09:00',
    'Janji selesai: 05/01/2026 12:00',
    '--------------------------------',
    'Jenis: Motor',
    'KM masuk: 12.000 km',
    'Keluhan: Mesin kasar',
    '--------------------------------',
    '[ ] Servis rem x2,5',
    '    Mekanik: Joko',
    '[ ] Kampas rem',
    '    Mekanik: Joko',
    '--------------------------------',
    'Catatan temuan:',
    ...Array(3).fill('.'.repeat(32)),
  ]);
});

test('the papers of a warranty claim say what the customer complains about', async () => {
  const claim = addOrder(store, { kind: 'WARRANTY', details: { complaint: undefined, problem: 'Rem bunyi lagi' } });
  for (const load of [store.call.workshop.loadJobCard, store.call.workshop.loadWorkOrder]) {
    expect((await load(claim)).text).toContain('Keluhan: Rem bunyi lagi');
  }
});
