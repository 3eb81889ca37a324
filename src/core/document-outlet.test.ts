/*
 * Signs in staff assigned to different outlets and checks which documents each may reach, and
 * which outlet the refusal names.
 */
import { expect, test } from 'vitest';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { requireOwnOutletDocument } from './document-outlet.ts';
import { currentLocationId } from './location.ts';

test('a document without an outlet belongs to the main one', () => {
  const store = openWorkshop();
  const main = currentLocationId(store.database);
  const east = addOutlet(store, 'Cabang Timur');
  const workAt = (name: string, ...outlets: string[]) =>
    workAs(store, addStaff(store, name, 'CASHIER', { location_ids_json: JSON.stringify(outlets) }));

  workAt('Dewi', east);
  // Null resolves to the main outlet and so gets its name, while an id that no outlet has falls
  // back to "lain".
  for (const [locationId, outlet] of [
    [null, 'Toko Utama'],
    ['gone', 'lain'],
  ] as const) {
    const refusal = { code: 'OTHER_OUTLET', message: `Dokumen ini milik cabang ${outlet} — di luar akses Anda` };
    expect(() => requireOwnOutletDocument(store.context, locationId)).toThrow(expect.objectContaining(refusal));
  }
  workAt('Eko', main);
  requireOwnOutletDocument(store.context, null);
  // Who is assigned to every outlet there is, sees all documents.
  workAt('Fitri', main, east);
  // No list of outlets could contain this id, so it passes only because such a user has no
  // restriction.
  requireOwnOutletDocument(store.context, 'gone');
});
