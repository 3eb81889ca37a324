import { expect, test } from 'vitest';
import { laundryPayment } from '../service_orders/other-trades/laundry-payment.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { addService } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

const priceList = async ({ call }: TestStore) => {
  const { services } = await call.priceList.loadPriceList();
  return services.map(({ name, prices }) => [name, ...prices.map(({ label, amount }) => `${label} ${amount}`)]);
};

test.each([
  ['MOTOR', ['Servis ringan', 'Motor 50000']],
  ['CAR', ['Servis ringan', 'Mobil kecil 150000', 'Mobil besar 200000']],
  ['BOTH', ['Servis ringan', 'Motor 50000', 'Mobil kecil 150000', 'Mobil besar 200000']],
] as const)('a workshop of the kind %s begins with services for its vehicles', async (mode, first) => {
  const store = openWorkshop();
  const { setWorkshopMode } = store.call.workshop;
  await setWorkshopMode(mode);
  const services = await priceList(store);
  expect(services).toHaveLength(4);
  expect(services[0]).toEqual(first);
  expect(laundryPayment(store.database)).toEqual({ mode: 'AT_PICKUP', revenueAt: 'PICKUP' });
  // It has some by now.
  await setWorkshopMode('BOTH');
  expect(await priceList(store)).toHaveLength(4);
  await expect(setWorkshopMode('BOAT' as 'CAR')).rejects.toThrow('Jenis bengkel tidak valid');
  expect(workshopSettings(store.database).mode).toBe('BOTH');
});

test('who has services gets no others', async () => {
  const store = openWorkshop();
  addService(store, 'Cuci karburator', 40_000);
  await store.call.workshop.setWorkshopMode('CAR');
  expect(await priceList(store)).toEqual([['Cuci karburator', 'Semua 40000']]);
});
