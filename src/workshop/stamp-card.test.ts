import { beforeEach, expect, test } from 'vitest';
import { findRow } from '../core/database/rows.ts';
import { catchAllVariantId } from '../service_orders/catch-all-variants.ts';
import { saveWorkshopSettings } from '../store/workshop-settings.ts';
import { intake } from '../testing/test-intakes.ts';
import { addLineApproval, addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods, addService } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';
import { serviceStampCardStatus } from './stamp-card.ts';

let store: TestStore;
let vehicleId: string;
let service: string;
beforeEach(() => {
  store = openWorkshop();
  vehicleId = addVehicle(store, {});
  service = addService(store, 'Servis', 50_000);
  saveWorkshopSettings(store.context, { stampCard: { every: 2, itemIds: [], freeMaxValue: 0 } });
});

let visits = 0;
const visit = (variant_id: string | null, change: { status?: string; details?: object } = {}) => {
  const { details, status = 'PICKED_UP' } = change;
  const picked_up_at = `2026-01-01T00:00:${10 + ++visits}`;
  const id = addOrder(store, { status, picked_up_at, details: { vehicleId, ...details } });
  addOrderLine(store, id, { variant_id });
};
async function fetchWithFullCard(variant_id: string | null, due: number, discount = 0): Promise<void> {
  const order = addOrder(store, { status: 'READY', details: { vehicleId, freeService: true } });
  addLineApproval(store, addOrderLine(store, order, { variant_id }), 'APPROVED');
  const given = { discount: { type: 'AMOUNT', value: discount }, reason: 'Langganan' } as const;
  await store.call.serviceOrders.pickUpOrder(order, pickup(due, { discount: discount > 0 ? given : null }));
}
const stamps = () => serviceStampCardStatus(store.database, vehicleId).stamps;

test('finished visits with a service of the catalogue earn stamps, and a free one begins the card anew', async () => {
  visit(service);
  visit(addGoods(store, {}));
  visit(catchAllVariantId(store.database, 'SERVICE'));
  visit(service, { status: 'READY' });
  visit(service, { details: { vehicleId: 'another' } });
  expect(stamps()).toBe(1);
  visit(service);
  // The service that would have been free was not done.
  await fetchWithFullCard(null, 50_000);
  expect(serviceStampCardStatus(store.database, vehicleId)).toEqual({ stamps: 2, needed: 2, full: true });
  // The card doesn't give this one, and another discount doesn't use it up.
  const tuning = addService(store, 'Tune up', 90_000);
  const countOnly = (itemIds: string[]) =>
    saveWorkshopSettings(store.context, { stampCard: { every: 2, itemIds, freeMaxValue: 0 } });
  countOnly([String(findRow(store.database, 'item_variants', service)?.item_id)]);
  await fetchWithFullCard(tuning, 45_000, 5000);
  expect(serviceStampCardStatus(store.database, vehicleId).full).toBe(true);
  countOnly([]);
  await fetchWithFullCard(tuning, 0);
  expect(stamps()).toBe(0);
  // The free service no longer counts, but it was given all the same.
  countOnly([String(findRow(store.database, 'item_variants', service)?.item_id)]);
  expect(stamps()).toBe(0);
});

test('a full card gives one free service at a time, which orders announce until it is taken', async () => {
  const takeIn = () => store.call.workshop.postVehicleIntake(intake({ freeService: true }));
  visit(service);
  await expect(takeIn()).rejects.toThrow('Kartu cap kendaraan ini belum penuh (cap 1/2)');
  visit(service);
  const inWork = addOrder(store, { details: { vehicleId } });
  const isAnnounced = async () => (await store.call.workshop.loadServiceOrder(inWork)).stampCard?.isUnused;
  const isOffered = async () => (await store.call.workshop.lookUpPlate('B 1234 XYZ')).known?.stampCard.isUnused;
  expect([await isAnnounced(), await isOffered()]).toEqual([true, true]);
  await takeIn();
  expect([await isAnnounced(), await isOffered()]).toEqual([false, false]);
  await expect(takeIn()).rejects.toThrow('Servis gratis kendaraan ini sudah dipakai di order WO-');
});
