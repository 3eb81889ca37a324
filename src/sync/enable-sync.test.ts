import { beforeEach, expect, test } from 'vitest';
import { readSyncFlag, updateSyncSettings } from '../core/sync-settings.ts';
import { type Answers, answerWith } from '../testing/scripted-server.ts';
import { sharedRows } from '../testing/shared-rows.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
let answers: Answers;
beforeEach(() => {
  store = openWorkshop();
  answers = {
    store: () => ({ token: 'new' }),
    register: ({ json }) => ({ deviceId: 'd1', deviceCode: json.deviceCode, tenantCursor: 0 }),
  };
});

const enable = (code = 'H1', mayMerge = false) => {
  const asked = answerWith(store, answers);
  return { asked, result: store.call.sync.enableSync(code, mayMerge) };
};

test('the owner turns sync on: the device is known, and all that it has waits to be sent', async () => {
  const { asked, result } = enable(' h1 ');
  expect(await result).toMatchObject({ enabled: true, deviceId: 'd1', deviceCode: 'H1', role: 'POS', cursor: 0 });
  expect(asked).toMatchObject([
    { what: 'store' },
    { what: 'register', json: { deviceCode: 'H1', deviceName: 'Test phone' } },
  ]);
  expect((await result).pendingCount).toBe(sharedRows(store.database).size);

  expect(await store.call.sync.disableSync()).toMatchObject({ enabled: false, pendingCount: 0, deviceCode: 'H1' });
  expect(readSyncFlag(store.database, 'enabled')).toBe('0');
  const audited = store.database.selectAll(
    "SELECT action, entity_id FROM audit_logs WHERE entity = 'sync' ORDER BY id",
  );
  expect(audited).toEqual([
    { action: 'ENABLE', entity_id: 'd1' },
    { action: 'DISABLE', entity_id: 'd1' },
  ]);
});

test('a server that was out of reach hears later, and once, that sync is off', async () => {
  answers.register = () => ({ deviceId: 'd1', storeId: 's1' });
  const { asked, result } = enable();
  await result;
  await store.call.sync.disableSync();
  await store.call.sync.syncNow();
  answers.off = () => ({});
  await store.call.sync.syncNow();
  await store.call.sync.syncNow();
  expect(asked.filter(({ what }) => what === 'off')).toHaveLength(3);
});

test.each(['H', 'H1234', 'H-1'])('the device code %s is refused before anybody is asked', async (code) => {
  const { asked, result } = enable(code);
  await expect(result).rejects.toMatchObject({ code: 'VALIDATION', field: 'deviceCode' });
  expect(asked).toEqual([]);
});

test('two stores become one only when somebody says so', async () => {
  answers.register = () => ({ deviceId: 'd1', tenantCursor: 12 });
  await expect(enable().result).rejects.toMatchObject({ code: 'TENANT_HAS_DATA' });
  expect(readSyncFlag(store.database, 'enabled')).toBeNull();
  expect(await enable('H1', true).result).toMatchObject({ enabled: true, deviceCode: 'H1' });
  // The same device on its own store is not asked again, and goes on where it was.
  updateSyncSettings(store.database, { enabled: false, cursor: 9 });
  expect(await enable().result).toMatchObject({ enabled: true, cursor: 9 });
});

test('a store that the server doesn’t know any more gets a new place there', async () => {
  store.services.serverAccess.saveToken('old');
  const tokens: (string | null)[] = [];
  answers.register = () => {
    const token = store.services.serverAccess.apiToken();
    tokens.push(token);
    return token === 'old' ? 'UNAUTHENTICATED' : { deviceId: 'd9' };
  };
  expect(await enable().result).toMatchObject({ enabled: true, deviceId: 'd9' });
  expect(tokens).toEqual(['old', 'new']);
});
