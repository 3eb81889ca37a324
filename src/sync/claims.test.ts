import { beforeEach, expect, test } from 'vitest';
import { appIdentity } from '../core/identity.ts';
import { writeMeta } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { type Answers, answerWith } from '../testing/scripted-server.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { type Claim, underClaims } from './claims.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
  writeMeta(store.database, 'registered_app_version', appIdentity.version);
  updateSyncSettings(store.database, { enabled: true, deviceId: 'd1', deviceCode: 'H1' });
});

const refusal = (device: string) => `Dipakai di ${device}`;
const points: Claim = { key: 'points:c1', refusal };
const voucher: Claim = { key: 'voucher:v1', refusal, staysClaimed: { seconds: null } };
const order: Claim = { key: 'order:o1', refusal, staysClaimed: { seconds: 90 } };
const granted: Answers = {
  claims: () => ({ granted: true }),
  pull: () => ({ nextCursor: 1 }),
  release: () => ({}),
};
/** What the server is asked, with the work in its place. */
async function doUnderClaims(claims: Claim[], answers: Answers, work: () => unknown = () => 'done') {
  const asked = answerWith(store, answers);
  const result = await underClaims(store.services, claims, () => {
    asked.push({ what: 'work' } as never);
    return work();
  }).catch((error: unknown) => error);
  return { result, asked: asked.map(({ what }) => what), sent: asked.map(({ json }) => json) };
}

test('whoever is granted all claims hears the others once, acts, tells them, and keeps what was done once', async () => {
  Object.assign(store.services.session as object, { name: '\u200b Ani \n Wijaya ' });
  const { result, asked, sent } = await doUnderClaims([points, voucher, order], granted);
  expect(result).toBe('done');
  expect(asked.filter((what) => what !== 'config')).toEqual([
    ...['claims', 'claims', 'claims', 'pull'],
    ...['work', 'pull', 'release'],
  ]);
  const holderName = 'Ani Wijaya';
  expect(sent.slice(0, 3)).toEqual([
    { key: 'points:c1', ttlSeconds: 120, holderName },
    { key: 'voucher:v1', holderName },
    { key: 'order:o1', ttlSeconds: 90, holderName },
  ]);
  expect(sent.at(-1)).toEqual({ key: 'points:c1' });
});

test('a refusal names who has the record, and gives back what was granted before', async () => {
  const cases = [
    [{ deviceCode: 'H2', holderName: 'Budi' }, 'Dipakai di H2 (Budi)'],
    [{ deviceCode: 'H2', holderName: null }, 'Dipakai di H2'],
    [{}, 'Dipakai di lain'],
  ] as const;
  for (const [holder, message] of cases) {
    const claims: Answers[string] = ({ json }) => ({ granted: json.key === voucher.key, ...holder });
    const { result, asked, sent } = await doUnderClaims([voucher, points], { ...granted, claims });
    expect(result).toMatchObject({ code: 'CLAIMED_ELSEWHERE', message });
    expect(asked).toEqual(['claims', 'claims', 'release']);
    expect(sent.at(-1)).toEqual({ key: voucher.key });
  }
});

test('what fails gives everything back, also what else would have stayed claimed', async () => {
  const failure = new Error('Voucher sudah dipakai');
  const { result, sent } = await doUnderClaims([points, voucher], granted, () => {
    throw failure;
  });
  expect(result).toBe(failure);
  expect(sent.slice(-2)).toEqual([{ key: points.key }, { key: voucher.key }]);
});

test('without a connection or without sync the work goes on unclaimed', async () => {
  expect(await doUnderClaims([points, voucher], {})).toMatchObject({ result: 'done', asked: ['claims', 'work'] });
  updateSyncSettings(store.database, { enabled: false });
  expect(await doUnderClaims([points], granted)).toMatchObject({ result: 'done', asked: ['work'] });
});
