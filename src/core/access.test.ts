import { beforeEach, expect, test } from 'vitest';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openFreshDevice, openWorkshop, type TestStore } from '../testing/test-store.ts';
import {
  allowedLocationIds,
  locationFilterSql,
  locationScopeFor,
  ownerRequestContext,
  requirePermission,
  scopedSalesSource,
} from './access.ts';
import { insertRow } from './database/rows.ts';
import { currentLocationId } from './location.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const assignTo = (...locationIds: string[]) => ({ location_ids_json: JSON.stringify(locationIds) });

test('the gate asks for the exact key; an owner has them all, whatever was stored before an update', () => {
  const setRights = (role: string) =>
    store.database.execute(
      `UPDATE roles SET permissions_json = '["sales.discount.unlimited"]' WHERE system_role = '${role}'`,
    );
  setRights('OWNER');
  workAs(store, store.context.session.userId);
  requirePermission(store.context, 'sales.discount');
  setRights('CASHIER');
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  requirePermission(store.context, 'sales.discount.unlimited');
  expect(() => requirePermission(store.context, 'sales.discount')).toThrow(
    expect.objectContaining({ code: 'FORBIDDEN', message: 'Anda tidak memiliki akses untuk tindakan ini' }),
  );
});

test.each([null, '', '[]', '[""]', '{"a":1}', 'rusak'])('the assignment %j means every outlet', (json) => {
  const id = addStaff(store, 'Budi', 'CASHIER', { location_ids_json: json });
  expect(locationScopeFor(store.database, id, null)).toBeNull();
  expect(locationScopeFor(store.database, id, 'any')).toBe('any');
});

test('an assigned user sees only those outlets, an owner all of them', () => {
  const { database } = store;
  const one = addStaff(store, 'Budi', 'CASHIER', assignTo('a'));
  const three = addStaff(store, 'Citra', 'CASHIER', assignTo('a', 'b', 'c'));
  const owner = addStaff(store, 'Dewi', 'OWNER', assignTo('a'));

  expect(locationScopeFor(database, one, null)).toBe('a');
  expect(locationScopeFor(database, three, null)).toEqual(['a', 'b', 'c']);
  expect(locationScopeFor(database, three, 'b')).toBe('b');
  expect(() => locationScopeFor(database, three, 'd')).toThrow(
    expect.objectContaining({ code: 'LOCATION_NOT_ALLOWED' }),
  );
  expect(allowedLocationIds(database, owner)).toBeNull();
});

test('a scope becomes a condition whose ids travel as values', () => {
  expect(locationFilterSql('s.location_id', 'a')).toEqual({ sql: 's.location_id = ?', params: ['a'] });
  expect(locationFilterSql('s.location_id', ['a', 'b'])).toEqual({ sql: 's.location_id IN (?,?)', params: ['a', 'b'] });
  expect(locationFilterSql('s.location_id', [])).toEqual({ sql: '0', params: [] });
  expect(locationFilterSql('s.location_id', null)).toBeNull();
});

test('sales are read within the scope of whoever is signed in', () => {
  const { database } = store;
  const outlet = addOutlet(store, 'Timur');
  for (const location_id of [currentLocationId(database), outlet]) {
    insertRow(database, 'sales', {
      id: location_id,
      number: location_id,
      idempotency_key: location_id,
      location_id,
      user_id: store.context.session.userId,
      at: '',
      created_at: '',
      updated_at: '',
    });
  }
  const visibleSales = () => {
    const { sql, params } = scopedSalesSource(store.context, null);
    return database.selectAll(`SELECT id FROM ${sql} AS sales ORDER BY rowid`, params);
  };
  expect(visibleSales()).toHaveLength(2);
  workAs(store, addStaff(store, 'Budi', 'CASHIER', assignTo(outlet)));
  expect(visibleSales()).toEqual([{ id: outlet }]);
});

test('background jobs work for the first active owner', () => {
  const { database, context, services } = store;
  addStaff(store, 'Dewi', 'OWNER');
  expect(ownerRequestContext(services)?.session.name).toBe('Ani');
  database.execute('UPDATE users SET active = 0 WHERE id = ?', [context.session.userId]);
  expect(ownerRequestContext(services)?.session.name).toBe('Dewi');
  expect(ownerRequestContext(openFreshDevice().services)).toBeNull();
});
