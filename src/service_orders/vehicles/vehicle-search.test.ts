import { expect, test } from 'vitest';
import { addCustomer } from '../../testing/test-customers.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { addVehicle } from '../../testing/test-vehicles.ts';
import { withoutTextIndex } from '../../testing/without-text-index.ts';
import { vehicleTexts } from './vehicle-indexes.ts';
import type { VehicleSearch } from './vehicle-search.ts';

test('a vehicle is found by part of its plate, its owner or its make, and plates that begin so come first', async () => {
  const store = openWorkshop();
  const budi = addCustomer(store, 'Budi 12');
  addVehicle(store, { plate: 'AB 12 CD', customerId: budi, brand: 'Honda' });
  addVehicle(store, { plate: 'B 1299 ZZ', customerId: addCustomer(store, 'Siti') });
  addVehicle(store, { plate: 'BUD 1', brand: 'Yamaha' });
  addVehicle(store, { plate: 'B 1200 A' }, { deleted_at: '2026-01-01' });

  const found = async (search: Partial<VehicleSearch>) => {
    const { vehicles, count } = await store.call.serviceOrders.searchVehicles({ limit: 9, ...search });
    return [count, ...vehicles.map(({ plate }) => plate)];
  };
  const search = async () => ({
    all: await found({}),
    first: await found({ limit: 1 }),
    plate: await found({ search: 'b-12' }),
    owner: await found({ search: 'bud' }),
    make: await found({ search: ' yama ' }),
    nothing: await found({ search: '?' }),
    customer: await found({ customerId: budi }),
  });
  const expected = {
    all: [3, 'AB 12 CD', 'B 1299 ZZ', 'BUD 1'],
    first: [3, 'AB 12 CD'],
    plate: [2, 'B 1299 ZZ', 'AB 12 CD'],
    owner: [2, 'BUD 1', 'AB 12 CD'],
    make: [1, 'BUD 1'],
    nothing: [0],
    customer: [1, 'AB 12 CD'],
  };
  expect(await search()).toEqual(expected);
  expect(await withoutTextIndex(store.database, vehicleTexts, search)).toEqual(expected);
  store.database.execute("UPDATE customers SET name = 'Rina' WHERE name = 'Siti'");
  expect([await found({ search: 'siti' }), await found({ search: 'rina' })]).toEqual([[0], [1, 'B 1299 ZZ']]);
});
