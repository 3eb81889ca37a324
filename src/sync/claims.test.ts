import { beforeEach, expect, test } from 'vitest';
import { appIdentity } from '../core/identity.ts';
import { writeMeta } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { type Answers, answerWith } from '../testing/scripted-server.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { claimRecord, releaseClaimAfterSync } from './claims.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  writeMeta(store.database, 'registered_app_version', appIdentity.version);
  updateSyncSettings(store.database, { enabled: true, deviceId: 'd1', deviceCode: 'H1' });
});

const claim = () => claimRecord(store.services, 'points:c1', (device) => `Dipakai di ${device}`);
const inStep: Answers = { pull: () => ({ nextCursor: 1 }), release: () => ({}) };

test('a claim brings the device up to date, and ends when the others can see what was done', async () => {
  Object.assign(store.services.session as object, { name: '\u200b Ani \n Wijaya ' });
  const asked = answerWith(store, { ...inStep, claims: () => ({ granted: true }) });
  const held = await claim();
  expect(asked).toMatchObject([
    { what: 'claims', json: { key: 'points:c1', holderName: 'Ani Wijaya' } },
    { what: 'pull' },
    {},
  ]);
  await releaseClaimAfterSync(store.services, held as never);
  expect(asked.at(-1)).toMatchObject({ what: 'release', json: { key: 'points:c1' } });

  asked.length = 0;
  answerWith(store, {});
  await releaseClaimAfterSync(store.services, held as never);
  expect(asked).toEqual([]);
});

test.each([
  [{ deviceCode: 'H2', holderName: 'Budi' }, 'Dipakai di H2 (Budi)'],
  [{ deviceCode: 'H2', holderName: null }, 'Dipakai di H2'],
  [{}, 'Dipakai di lain'],
])('held by %j', async (holder, message) => {
  answerWith(store, { claims: () => ({ granted: false, ...holder }) });
  await expect(claim()).rejects.toMatchObject({ code: 'CLAIMED_ELSEWHERE', message });
});

test('without a connection or without sync the work goes on unclaimed', async () => {
  answerWith(store, {});
  expect(await claim()).toBeNull();
  updateSyncSettings(store.database, { enabled: false });
  const asked = answerWith(store, { claims: () => ({ granted: true }) });
  expect([await claim(), asked]).toEqual([null, []]);
});
