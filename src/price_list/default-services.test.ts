import { expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { laundryPayment } from '../service_orders/other-trades/laundry-payment.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { addService } from '../testing/test-products.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { seedOlderWorkshop } from './default-services.ts';

const priceList = async ({ call }: TestStore) => {
  const { services } = await call.priceList.loadPriceList();
  return services.map(({ name, prices }) => [name, ...prices.map(({ label, amount }) => `${label} ${amount}`)]);
};

test.each([
  ['MOTOR', ['Servis ringan', 'Motor 50000']],
  ['CAR', ['Servis ringan', 'Mobil kecil 150000', 'Mobil besar 200000']],
  ['BOTH', ['Servis ringan', 'Motor 50000', 'Mobil kecil 150000', 'Mobil besar 200000']],
])('a workshop of the kind %s begins with services for its vehicles', async (mode, first) => {
  const store = openWorkshop();
  writeSetting(store.database, 'workshop', { mode });
  seedOlderWorkshop(store.services);
  const services = await priceList(store);
  expect(services).toHaveLength(4);
  expect(services[0]).toEqual(first);
});

test('a workshop without services that takes in something else gets those for it', async () => {
  const store = openWorkshop();
  const { setWorkshopMode } = store.call.workshop;
  await setWorkshopMode('CAR');
  expect((await priceList(store))[0]).toEqual(['Servis ringan', 'Mobil kecil 150000', 'Mobil besar 200000']);
  expect(laundryPayment(store.database)).toEqual({ mode: 'AT_PICKUP', revenueAt: 'PICKUP' });
  await setWorkshopMode('BOTH');
  expect(await priceList(store)).toHaveLength(4);
  await expect(setWorkshopMode('BOAT' as 'CAR')).rejects.toThrow('Jenis bengkel tidak valid');
  expect(workshopSettings(store.database).mode).toBe('BOTH');
});

test('who has services, or has deleted those, gets no others', async () => {
  const [busy, tidy] = [openWorkshop(), openWorkshop()];
  addService(busy, 'Cuci karburator', 40_000);
  seedOlderWorkshop(busy.services);
  expect(await priceList(busy)).toEqual([['Cuci karburator', 'Semua 40000']]);

  seedOlderWorkshop(tidy.services);
  tidy.database.execute("UPDATE items SET deleted_at = '2026'");
  seedOlderWorkshop(tidy.services);
  expect(await priceList(tidy)).toEqual([]);
});
