/*
 * Follows a location point from the cashier who sends it to the owner who approves or rejects it,
 * through the calls of a test store. Before each test the clock is fixed, a workshop is opened and
 * the cashier Budi is signed in; workAs switches the user within a test. Results are checked in
 * the outlet's row, in the audit log and in the due mark for publishing. Further tests cover
 * refused points, outlets and roles.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SystemRole } from '../core/config/roles.ts';
import { findRow } from '../core/database/rows.ts';
import { currentLocationId, manageOutlet } from '../core/location.ts';
import type { Row, RowChange } from '../core/schema/contract.ts';
import { addOutlet, addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { loadPublicProfilePushState } from './publishing/push-state.ts';

/**
 * The half metre shows the rounding: 12.5 is stored as 13.
 */
const atTheDoor = { latE6: -6_914_744, lngE6: 107_609_810, accuracyM: 12.5 };

let store: TestStore;
let outletId: string;
let ownerId: string;
let cashierId: string;
beforeEach(() => {
  // The fixed clock makes the sending time predictable, so tests can pass it to decidePendingPoint
  // as a literal.
  vi.setSystemTime('2026-03-05T03:00:00Z');
  store = openWorkshop();
  outletId = currentLocationId(store.database);
  ownerId = store.context.session.userId;
  cashierId = addStaff(store, 'Budi', 'CASHIER');
  workAs(store, cashierId);
});

const outletRow = () => findRow(store.database, 'locations', outletId) as Row<'locations'>;

/**
 * Ordered by rowid, so the changes come in the order they were written. The JSON is parsed to let
 * tests compare single fields.
 */
const profileChanges = () =>
  store.database
    .selectAll<Row<'audit_logs'>>("SELECT * FROM audit_logs WHERE action = 'LOCATION_PUBLIC_PROFILE' ORDER BY rowid")
    .map(({ user_id, note, before_json, after_json }) => ({
      user_id,
      note,
      before: JSON.parse(before_json ?? 'null'),
      after: JSON.parse(after_json ?? 'null'),
    }));

test('a cashier sends the point of the outlet, and the owner makes it the outlet’s own', async () => {
  const { call } = store;
  expect(await call.directory.loadPointProposal()).toEqual({
    locationId: outletId,
    outletName: 'Toko Utama',
    pending: null,
  });
  await call.directory.proposePendingPoint(outletId, atTheDoor);
  expect(await call.directory.loadPointProposal()).toMatchObject({ pending: { accuracyM: 13 } });
  // Who may only send has nothing to decide.
  expect(await call.directory.loadPendingPoint(outletId)).toBeNull();
  // The empty time plays no part here: access is checked before the waiting point is looked at.
  await expect(call.directory.decidePendingPoint(outletId, true, '')).rejects.toMatchObject({ code: 'FORBIDDEN' });
  // Sending fills the pending columns alone. The version stands at 2 here and at 3 after the
  // approval, as a decision updates the row once.
  expect(outletRow()).toMatchObject({ latitude_e6: null, version: 2 });

  workAs(store, ownerId);
  const pending = await call.directory.loadPendingPoint(outletId);
  expect(pending).toEqual({
    locationId: outletId,
    outletName: 'Toko Utama',
    latE6: -6_914_744,
    lngE6: 107_609_810,
    accuracyM: 13,
    senderId: cashierId,
    senderName: 'Budi',
    sentAt: '2026-03-05T03:00:00.000Z',
  });
  await call.directory.decidePendingPoint(outletId, true, '2026-03-05T03:00:00.000Z');
  expect(outletRow()).toMatchObject({
    latitude_e6: -6_914_744,
    longitude_e6: 107_609_810,
    location_source: 'GPS',
    location_accuracy_m: 13,
    pending_point_lat_e6: null,
    pending_point_by: null,
    pending_point_at: null,
    version: 3,
  });
  expect(loadPublicProfilePushState(store.database).due).toBe(true);
  // The log tells the neighbourhood, not the door.
  const roughly = { latitudeE6: -6_915_000, longitudeE6: 107_610_000 };
  // One entry for sending and one for deciding. The second keeps who sent the point and how exact
  // it was, which the row has lost by then.
  expect(profileChanges()).toMatchObject([
    { user_id: cashierId, note: 'Titik lokasi dikirim untuk disetujui Pemilik', after: { pendingPoint: roughly } },
    {
      user_id: ownerId,
      note: 'Titik lokasi dari Budi disetujui',
      before: { listed: false, latitudeE6: null, pendingPoint: { ...roughly, accuracyM: 13, by: cashierId } },
      after: { listed: false, ...roughly, locationSource: 'GPS', pendingPoint: null },
    },
  ]);
  // The first decision emptied the columns. A missing point is reported before times are compared,
  // so this isn't a conflict.
  await expect(call.directory.decidePendingPoint(outletId, true, '')).rejects.toThrow(
    'Tidak ada titik lokasi yang menunggu persetujuan',
  );
});

test('a rejected point is gone, and the outlet stays where it was', async () => {
  const { call, database } = store;
  // A place entered by hand beforehand shows that rejecting leaves the stored location and its
  // source alone.
  database.execute("UPDATE locations SET latitude_e6 = -7000000, longitude_e6 = 110000000, location_source = 'MANUAL'");
  await call.directory.proposePendingPoint(outletId, atTheDoor);
  workAs(store, ownerId);
  await call.directory.decidePendingPoint(outletId, false, '2026-03-05T03:00:00.000Z');
  expect(outletRow()).toMatchObject({ latitude_e6: -7_000_000, location_source: 'MANUAL', pending_point_lat_e6: null });
  // A rejection changes nothing that the public sees, so nothing is due for publishing.
  expect(loadPublicProfilePushState(database).due).toBe(false);
  expect(profileChanges().at(-1)).toMatchObject({ note: 'Titik lokasi dari Budi ditolak' });
});

test('nobody approves a point that they have not seen', async () => {
  const { call } = store;
  await call.directory.proposePendingPoint(outletId, atTheDoor);
  // Five minutes later the second point gets a sending time of its own, which makes the 03:00 time
  // used below outdated.
  vi.setSystemTime('2026-03-05T03:05:00Z');
  await call.directory.proposePendingPoint(outletId, { ...atTheDoor, latE6: -6_920_000 });
  workAs(store, ownerId);
  const before = outletRow();
  await expect(call.directory.decidePendingPoint(outletId, true, '2026-03-05T03:00:00.000Z')).rejects.toMatchObject({
    code: 'CONFLICT',
  });
  // Comparing the whole row proves that the new point still waits and the version hasn't moved.
  expect(outletRow()).toEqual(before);
});

test('a point that lies abroad by now is not approved', async () => {
  const { call, database } = store;
  // The point lies in Thailand, so sending accepts it while the outlet's country is TH. Once the
  // country is ID again, the check at approval has to catch it.
  database.execute("UPDATE locations SET country_code = 'TH'");
  await call.directory.proposePendingPoint(outletId, { latE6: 13_756_300, lngE6: 100_501_800, accuracyM: 5 });
  database.execute("UPDATE locations SET country_code = 'ID'");
  workAs(store, ownerId);
  // The time comes from the loaded point, so the refusal is about the place and not about a
  // conflict.
  const { sentAt } = (await call.directory.loadPendingPoint(outletId)) as { sentAt: string };
  await expect(call.directory.decidePendingPoint(outletId, true, sentAt)).rejects.toThrow('di luar Indonesia');
});

// The cases are a latitude just over 90 degrees, a longitude of 0.1 degrees, two unreadable
// accuracies, and one beyond the limit of 1000 metres.
test.each([
  [{ ...atTheDoor, latE6: 90_000_001 }, 'Angka lintang/bujur tidak masuk akal (lintang −90…90, bujur −180…180)'],
  [{ ...atTheDoor, lngE6: 100_000 }, 'Titik ini di luar Indonesia — periksa lagi angkanya'],
  [{ ...atTheDoor, accuracyM: Number.NaN }, 'Akurasi GPS tidak terbaca, coba lagi'],
  [{ ...atTheDoor, accuracyM: 0 }, 'Akurasi GPS tidak terbaca, coba lagi'],
  [
    { ...atTheDoor, accuracyM: 1250 },
    'Sinyal GPS terlalu lemah (± 1.250 m). Pindah ke dekat pintu toko atau ke luar ruangan, lalu coba lagi',
  ],
])('a useless point %j is refused', async (point, message) => {
  await expect(store.call.directory.proposePendingPoint(outletId, point)).rejects.toMatchObject({
    code: 'VALIDATION',
    message,
  });
  // Without a sending time in the row, the refused point left no trace.
  expect(outletRow().pending_point_at).toBeNull();
});

test('a point is sent only from a device of its own outlet, by who works there', async () => {
  const { call, database } = store;
  const east = addOutlet(store, 'Timur');
  // Managing the other outlet from here doesn't bring the phone there.
  manageOutlet(database, east);
  await expect(call.directory.proposePendingPoint(east, atTheDoor)).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Titik lokasi hanya bisa dikirim dari HP yang dipasang di cabang ini',
  });
  // The proposal follows the outlet of the device, not the one being managed.
  expect(await call.directory.loadPointProposal()).toMatchObject({ locationId: outletId });

  // Citra may work in Timur alone while the device belongs to the first outlet, so her own access
  // is now the obstacle.
  workAs(store, addStaff(store, 'Citra', 'CASHIER', { location_ids_json: JSON.stringify([east]) }));
  await expect(call.directory.proposePendingPoint(outletId, atTheDoor)).rejects.toMatchObject({
    code: 'FORBIDDEN',
    message: 'Cabang ini di luar akses Anda',
  });
  expect(await call.directory.loadPointProposal()).toBeNull();

  workAs(store, cashierId);
  // Each change hits all outlets, as the update has no condition. The second sets the type back to
  // STORE so that being archived is the one obstacle left.
  for (const [change, message] of [
    ["type = 'WAREHOUSE'", 'Titik lokasi hanya untuk cabang toko, bukan gudang'],
    ["type = 'STORE', archived_at = '2026-01-01'", 'Cabang ini sudah diarsipkan'],
  ]) {
    database.execute(`UPDATE locations SET ${change}`);
    await expect(call.directory.proposePendingPoint(outletId, atTheDoor)).rejects.toThrow(message);
    expect(await call.directory.loadPointProposal()).toBeNull();
  }
});

test('who decides on points', async () => {
  const { call, database } = store;
  await call.directory.proposePendingPoint(outletId, atTheDoor);
  // Adds a new staff member with the role, signs them in and leaves them signed in. The suffix
  // tells the two managers apart by name.
  const mayDecide = async (role: SystemRole, change?: RowChange<'users'>) => {
    workAs(store, addStaff(store, `${role}${change ? ' Timur' : ''}`, role, change));
    return (await call.directory.loadPendingPoint(outletId)) !== null;
  };
  const east = addOutlet(store, 'Timur');
  expect(await mayDecide('ADMIN')).toBe(true);
  expect(await mayDecide('MANAGER')).toBe(true);
  // This manager is limited to Timur and so can't decide for the first outlet.
  expect(await mayDecide('MANAGER', { location_ids_json: JSON.stringify([east]) })).toBe(false);
  expect(await mayDecide('SUPERVISOR')).toBe(false);

  // Who manages the settings decides for the only shop, not for one of several.
  database.execute(`UPDATE roles SET permissions_json = '["settings.manage"]' WHERE system_role = 'GUDANG'`);
  expect(await mayDecide('GUDANG')).toBe(false);
  // With Timur inactive a single shop remains. The GUDANG user from the last mayDecide call is
  // still signed in and may now decide.
  database.execute('UPDATE locations SET active = 0 WHERE id = ?', [east]);
  expect(await call.directory.loadPendingPoint(outletId)).toMatchObject({ senderName: 'Budi' });
});
