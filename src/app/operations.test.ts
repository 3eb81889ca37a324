import { expect, test } from 'vitest';
import type { Door } from '../core/door.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { doors, runOperation } from './operations.ts';

const operations = Object.entries<Door>(doors).flatMap(([room, door]) =>
  Object.entries(door).map(([name, { caller }]) => ({ name: `${room}.${name}`, caller })),
);

test('every door turns away who is not signed in, and who holds none of its rights', async () => {
  const store = openWorkshop();
  const { services, database } = store;
  const refusals = (called: typeof operations) =>
    Promise.all(called.map(({ name }) => runOperation(services, name, []).catch((error) => [name, error.code])));
  const refusedWith = (code: string, called: typeof operations) => called.map(({ name }) => [name, code]);

  services.session = null;
  const forUsers = operations.filter(({ caller }) => caller !== 'anybody');
  expect(await refusals(forUsers)).toEqual(refusedWith('UNAUTHENTICATED', forUsers));

  database.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'PETUGAS'");
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  const forRights = forUsers.filter(({ caller }) => caller !== 'signed-in');
  expect(await refusals(forRights)).toEqual(refusedWith('FORBIDDEN', forRights));
});
