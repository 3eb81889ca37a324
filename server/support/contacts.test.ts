import { expect, test } from 'vitest';
import { database } from '../testing/test-database.ts';
import { openStore, startServer } from '../testing/test-server.ts';

test('a customer whose name ends in half an emoji keeps no other from the server', async () => {
  const device = await openStore(startServer());
  const customer = (localId: string, name: string) => ({
    ...{ kind: 'CUSTOMER', localId, name, phone: null, email: null, memberNo: null },
    ...{ mergedInto: null, deleted: false, updatedAt: '2026-03-02T01:00:00Z' },
  });
  await device.ask('POST', 'devices/contacts', { contacts: [customer('c1', 'Budi \ud83d'), customer('c2', 'Ani 🛵')] });
  const [storeId] = device.token.split('.');
  const kept = await database.query("SELECT contact->>'name' AS name FROM contacts WHERE store_id = $1 ORDER BY id", [
    storeId,
  ]);
  expect(kept).toEqual([{ name: 'Budi \ufffd' }, { name: 'Ani 🛵' }]);
});
