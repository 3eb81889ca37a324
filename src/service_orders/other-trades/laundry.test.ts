import { expect, test } from 'vitest';
import { insertRow } from '../../core/database/rows.ts';
import { appIdentity } from '../../core/identity.ts';
import { writeMeta, writeSetting } from '../../core/settings.ts';
import { updateSyncSettings } from '../../core/sync-settings.ts';
import { answerWith } from '../../testing/scripted-server.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../../testing/test-orders.ts';
import { addService } from '../../testing/test-products.ts';
import { addStaff, workAs } from '../../testing/test-staff.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addTables } from '../../testing/test-tables.ts';
import { getServiceOrderRow, serviceOrderLines } from '../order-records.ts';
import { builtInConditions, itemCareConfig, itemTypeLabels } from './item-care.ts';
import { laundryCatalogSettings } from './laundry-catalog.ts';
import { type LaundryPaymentOption, laundryPayment, setLaundryPayment } from './laundry-payment.ts';
import { serviceOrderQuotaPreview } from './quota-preview.ts';

test('packages of laundry pay what they are for, the one that runs out first before the others', () => {
  const store = openWorkshop();
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  const { database, context } = store;
  const [customer_id, wash] = [addCustomer(store, 'Siti'), addService(store, 'Cuci kiloan', 8_000)];
  const stamps = { created_at: '', updated_at: '' };
  insertRow(database, 'laundry_packages', {
    id: 'p',
    name: 'Paket',
    quota_milli: 1,
    sale_variant_id: 's',
    service_variant_ids_json: JSON.stringify([wash]),
    ...stamps,
  });
  const grant = (id: string, qty_milli: number, expires_at: string) =>
    insertRow(database, 'laundry_quota_txns', {
      id,
      customer_id,
      package_id: 'p',
      kind: 'GRANT',
      qty_milli,
      expires_at,
      at: '',
      ...stamps,
    });
  grant('late', 4000, '2999-02');
  grant('early', 3000, '2999-01');
  grant('over', 9000, '2020');
  const id = addOrder(store, { kind: 'LAUNDRY', customer_id });
  addOrderLine(store, id, { variant_id: wash, unit_price: 8_000, qty_milli: 5000 });
  addOrderLine(store, id, { variant_id: addService(store, 'Setrika', 1), unit_price: 1_000 });
  const order = getServiceOrderRow(database, id);
  expect(serviceOrderQuotaPreview(context, order, true)).toEqual({
    quotaQtyMilli: 5000,
    quotaValue: 40_000,
    promoDiscount: 0,
    promoNames: [],
  });
  expect(serviceOrderQuotaPreview(context, order, false).quotaValue).toBe(0);
});

test('an order loses its delivery fees once its goods are worth enough', async () => {
  const store = openWorkshop();
  addTables(store, 'service_trips');
  const { database, call } = store;
  writeSetting(database, 'laundry.trips', { freeFeeMinTotal: 50_000 });
  const [customer_id, id] = [addCustomer(store, 'Siti'), addOrder(store, { kind: 'LAUNDRY' })];
  const fee = addOrderLine(store, id, { description: 'Ongkir Antar', unit_price: 60_000 });
  const goods = addOrderLine(store, id, { unit_price: 49_999 });
  const stamps = { created_at: '', updated_at: '' };
  insertRow(database, 'service_trips', {
    id: 't',
    number: 'T1',
    order_id: id,
    customer_id,
    kind: 'DELIVERY',
    address: '',
    scheduled_at: '',
    fee: 60_000,
    fee_line_id: fee,
    ...stamps,
  });
  const change = (unitPrice: number) => call.serviceOrders.changeOrderLines(id, { change: [{ id: goods, unitPrice }] });
  await change(49_998);
  expect(serviceOrderLines(database, id)).toHaveLength(2);
  await change(50_000);
  expect(serviceOrderLines(database, id)).toHaveLength(1);
  expect(database.selectOne('SELECT fee, fee_line_id FROM service_trips')).toEqual({ fee: 0, fee_line_id: null });
});

test('whatever is stored about the care of single things gives rules that make sense', () => {
  const { database } = openWorkshop();
  writeSetting(database, 'laundry.itemCare', {
    categories: { sepatu: { track: false, checks: true, itemType: 'SHOE' }, tas: 1 },
    photosPerItem: 7,
    customChecks: {
      SHOE: [
        { key: 'C_A', label: ' a ' },
        { key: 'C_A', label: 'b' },
        { key: 'c_a', label: 'c' },
      ],
      BAG: [],
    },
    riskTexts: { 'SHOE.STAIN': 'x', 'SHOE.C_A': 'x', SHOE: 'x', 'SHOE.STAIN.A': 'x' },
    treatments: { deep: ['QC', 'WASH', 'WASH', 'FOLD', 'DRY'] },
  });
  expect(itemCareConfig(database)).toMatchObject({
    enabled: false,
    categories: { sepatu: { track: false, checks: false, itemType: 'SHOE' } },
    photosPerItem: 4,
    approvalGate: 'RISK_ONLY',
    customChecks: { SHOE: [{ key: 'C_A', label: 'a', risk: '' }] },
    riskTexts: { 'SHOE.STAIN': 'x' },
    treatments: { deep: ['WASH', 'DRY', 'QC'] },
    waApprovalText: null,
  });
});

test('whatever is stored of what a laundry offers, no scent stands there twice and everything ends on the rack', () => {
  const { database } = openWorkshop();
  writeSetting(database, 'laundry.catalog', {
    fragrances: ['Lavender', ' lavender ', '', 7, 'x'.repeat(41)],
    flows: { kilo: ['IRON', 'WASH', 'FOLD'], satuan: 7 },
    materialUsage: 'ya',
  });
  expect(laundryCatalogSettings(database)).toEqual({
    fragrances: ['Lavender', 'x'.repeat(40)],
    flows: { kilo: ['WASH', 'IRON', 'RACK'], satuan: ['RACK'] },
    materialUsage: false,
  });
});

test('a laundry decides when its customers pay', () => {
  const store = openWorkshop();
  const { context, database } = store;
  writeSetting(database, 'laundry.payment', { mode: 'LATER', revenueAt: 'PAYMENT' });
  expect(laundryPayment(database)).toEqual({ mode: 'DEPOSIT', revenueAt: 'PAYMENT' });
  const upfront = { mode: 'UPFRONT', revenueAt: 'PICKUP' } as const;
  expect(setLaundryPayment(context, upfront)).toEqual(upfront);
  const unknown = { mode: 'UPFRONT', revenueAt: 'NEVER' } as unknown as LaundryPaymentOption;
  expect(() => setLaundryPayment(context, unknown)).toThrow('Pilihan pembayaran laundry tidak dikenal');
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  expect(() => setLaundryPayment(store.context, unknown)).toThrow('Anda tidak memiliki akses');
  expect(laundryPayment(database)).toEqual(upfront);
});

test('each condition says what the customer accepts with it', () => {
  const conditions = (Object.keys(itemTypeLabels) as (keyof typeof itemTypeLabels)[]).flatMap(builtInConditions);
  expect(conditions).toHaveLength(44);
  expect(conditions.every(({ risk }) => risk.length > 20 && risk.length <= 300)).toBe(true);
});

test('who pays with a package of laundry does so alone', async () => {
  const store = openWorkshop();
  addTables(store, 'laundry_packages', 'laundry_quota_txns');
  const { database } = store;
  const [customer_id, stamps] = [addCustomer(store, 'Siti'), { created_at: '', updated_at: '' }];
  const names = { name: '', quota_milli: 1, sale_variant_id: '', service_variant_ids_json: '[]' };
  insertRow(database, 'laundry_packages', { id: 'p', ...names, ...stamps });
  const grant = { id: 'g', package_id: 'p', kind: 'GRANT', qty_milli: 1000, expires_at: '2999', at: '' };
  insertRow(database, 'laundry_quota_txns', { ...grant, customer_id, ...stamps });
  writeMeta(database, 'registered_app_version', appIdentity.version);
  updateSyncSettings(database, { enabled: true, deviceId: 'd1', deviceCode: 'H1' });
  const asked = answerWith(store, { claims: () => ({ granted: false, deviceCode: 'H2' }) });
  const id = addOrder(store, { kind: 'LAUNDRY', customer_id, status: 'READY' });
  const refused = 'Kuota paket pelanggan ini sedang dipakai di perangkat H2. Coba lagi sebentar.';
  await expect(store.call.serviceOrders.pickUpOrder(id, { ...pickup(0), useQuota: true })).rejects.toThrow(refused);
  expect(asked).toMatchObject([{ json: { key: `laundry_quota:${customer_id}` } }]);
});
