/*
 * Checks what the profile editor shows for an outlet that leaves fields open, first as the only
 * outlet and then beside a second one, and who may open it.
 */
import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('a single outlet shares what it leaves open with the business', async () => {
  const store = openWorkshop();
  const { database, call } = store;
  const outletId = currentLocationId(database);
  const hours = '{"mon":{"open":"08:00","close":"17:00"}}';
  const business = { address: 'Jl. Merdeka 1', phone: '0812', opening_hours_json: hours };
  updateWhere(database, 'business_profile', business, 'true', []);
  // Emptying the outlet's own address and phone makes the values of the business show through.
  updateWhere(database, 'locations', { address: '', phone: null }, 'id = ?', [outletId]);
  expect(await call.directory.loadProfileEditor(outletId)).toMatchObject({
    businessName: 'Bengkel Maju',
    severalOutlets: false,
    address: 'Jl. Merdeka 1',
    phone: '0812',
    openingHoursJson: hours,
    mayList: true,
    profile: { listed: false, types: ['kendaraan.bengkel-motor'] },
  });

  const east = addOutlet(store, 'Timur', { phone: '0813' });
  workAs(store, addStaff(store, 'Budi', 'MANAGER'));
  // With two outlets the address of the business is no longer borrowed, while the opening hours
  // still are. A manager may open the editor but not put the outlet on the map.
  expect(await call.directory.loadProfileEditor(east)).toMatchObject({
    severalOutlets: true,
    address: null,
    phone: '0813',
    openingHoursJson: hours,
    mayList: false,
  });
  // A cashier is refused the whole editor, not just the listing.
  workAs(store, addStaff(store, 'Citra', 'CASHIER'));
  await expect(call.directory.loadProfileEditor(east)).rejects.toMatchObject({ code: 'FORBIDDEN' });
});
