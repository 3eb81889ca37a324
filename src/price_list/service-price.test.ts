import { expect, test } from 'vitest';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { addService } from '../testing/test-products.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { activePriceChange, serviceLinePricing } from './service-price.ts';

const change = (price: number, starts_at: string, more: { cancelled_at?: string; outlets?: string[] } = {}) => ({
  price,
  starts_at,
  cancelled_at: more.cancelled_at ?? null,
  location_ids_json: more.outlets ? JSON.stringify(more.outlets) : null,
});

test.each([
  { name: 'none', changes: [], price: undefined },
  {
    name: 'the last that has begun',
    changes: [change(1, '2026-01'), change(2, '2026-02'), change(3, '2026-04')],
    price: 2,
  },
  {
    name: 'none that was called off',
    changes: [change(1, '2026-01'), change(2, '2026-02', { cancelled_at: '2026' })],
    price: 1,
  },
  {
    name: 'none of other outlets',
    changes: [change(1, '2026-01'), change(2, '2026-02', { outlets: ['far'] })],
    price: 1,
  },
  {
    name: 'that of the outlet before that of all',
    changes: [change(1, '2026-01', { outlets: ['here'] }), change(2, '2026-01')],
    price: 1,
  },
  {
    name: 'that of the outlet, in any order',
    changes: [change(2, '2026-01', { outlets: [] }), change(1, '2026-01', { outlets: ['here'] })],
    price: 1,
  },
])('of scheduled prices $name counts', ({ changes, price }) => {
  expect(activePriceChange(changes, 'here', '2026-03')?.price).toBe(price);
});

test("an outlet's own price goes before a scheduled one, and that before the catalogue's", () => {
  const store = openWorkshop();
  const { database } = store;
  const id = addService(store, 'Tune up', 75_000);
  const outlet = currentLocationId(database);
  const stamps = { created_at: '', updated_at: '' };
  const price = () => serviceLinePricing(database, id, outlet);
  expect(price()).toEqual({ available: true, price: 75_000, expressPrice: null });
  insertRow(database, 'price_changes', { id: 'c', variant_id: id, price: 0, starts_at: '2025', ...stamps });
  updateWhere(database, 'items', { express_price: 99_000 }, "name = 'Tune up'", []);
  expect(price()).toEqual({ available: true, price: 0, expressPrice: 99_000 });
  insertRow(database, 'location_prices', { id: 'p', variant_id: id, location_id: outlet, price: 70_000, ...stamps });
  insertRow(database, 'outlet_services', {
    id: `${id}:${outlet}`,
    variant_id: id,
    location_id: outlet,
    available: false,
    express_price: 90_000,
    ...stamps,
  });
  expect(price()).toEqual({ available: false, price: 70_000, expressPrice: 90_000 });
});
