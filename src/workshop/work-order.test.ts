import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { intake, lineInput } from '../testing/test-intakes.ts';
import { addLineApproval, addOrderLine } from '../testing/test-orders.ts';
import { syncAs } from '../testing/test-outlets.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
beforeEach(() => {
  vi.setSystemTime('2026-01-05T02:00:00Z');
  store = openWorkshop();
});

/** The code of the customer's page is another one each time. */
const paper = async (id: string) =>
  (await store.call.workshop.loadWorkOrder(id)).text.replace(/\/c\/.+$/m, '/c/code').split('\n');

test('the work order tells the customer what is to be done and what it comes to', async () => {
  updateWhere(store.database, 'business_profile', { tax_rate_bps: 1100, tax_inclusive: false }, '1', []);
  const joko = addStaff(store, 'Joko', 'PETUGAS');
  const request = intake({
    customerId: addCustomer(store, 'Siti', { phone: '0812345678' }),
    lines: [
      lineInput({ variantId: addService(store, 'Servis ringan', 50_000), staffUserId: joko }),
      lineInput({ variantId: addGoods(store, { name: 'Oli', sellPrice: 45_000 }), qtyMilli: 800 }),
    ],
    deposit: { amount: 20_000, method: 'CASH' },
  });
  await store.call.workshop.postVehicleIntake(request);
  syncAs(store, 'H1');
  addLineApproval(store, addOrderLine(store, request.id, { description: 'Ban', unit_price: 300_000 }), 'DECLINED');
  addOrderLine(store, request.id, { description: 'Rem tipis', unit_price: 0, needs_price: true });
  expect(await paper(request.id)).toEqual([
    'Bengkel Maju',
    '--------------------------------',
    'SPK / ESTIMASI SERVIS',
    'WO-20260105-0001',
    'ANTREAN 01',
    'B 1234 XYZ',
    '--------------------------------',
    'Pelanggan: Siti',
    'HP: 0812345678',
    'Diterima: 05/01/2026 09:00',
    'Status: Diterima',
    '--------------------------------',
    'Jenis: Motor',
    'KM masuk: 12.000 km',
    'Keluhan: Rem bunyi',
    '--------------------------------',
    'JASA',
    'Servis ringan',
    '1 x Rp50.000: Rp50.000',
    '  Mekanik: Joko',
    'Ban (DITOLAK)',
    '1 x Rp300.000: -',
    'Rem tipis',
    '1 x: perlu harga',
    '--------------------------------',
    'PART',
    'Oli',
    '0,8 x Rp45.000: Rp36.000',
    '--------------------------------',
    'Total jasa: Rp50.000',
    'Total part: Rp36.000',
    'PPN 11% (eksklusif): Rp9.460',
    'Estimasi: Rp95.460',
    'DP: Rp20.000',
    '--------------------------------',
    'Pekerjaan di luar estimasi dikonfirmasi dulu ke pelanggan.',
    '',
    'Tanda tangan pelanggan:',
    '',
    '',
    '(____________________)',
    '--------------------------------',
    'Setujui estimasi & cek status (scan QR):',
    'https://server.test/c/code',
    '',
    'Usahamu juga bisa pakai Kovani.',
    'https://kovani.example/bengkel',
  ]);
});
