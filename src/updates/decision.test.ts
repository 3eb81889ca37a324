import { expect, test } from 'vitest';
import { appIdentity } from '../core/identity.ts';
import { releaseFeed, releaseFile } from '../testing/test-updates.ts';
import { chooseUpdateFile, evaluateUpdate } from './decision.ts';
import { parseUpdateFeed } from './feed.ts';

const feedWith = (changes: object) => parseUpdateFeed(releaseFeed(changes), appIdentity.appId);
const device = { versionName: '1.0.0', versionCode: 100, signers: [] as string[], abis: ['arm64-v8a', 'armeabi-v7a'] };

test.each([
  ['a newer one may wait', {}, {}, 'optional'],
  ['one below the minimum may not', { minVersion: '1.2.0' }, {}, 'forced'],
  ['the minimum itself is enough', { minVersion: '1.2.0' }, { versionName: '1.2.0' }, 'optional'],
  ['another build of the same version is new', {}, { versionName: '1.3.0', versionCode: 129 }, 'optional'],
  ['the same build is not', {}, { versionName: '1.3.0', versionCode: 130 }, 'none'],
  ['a minimum that nobody offers forces nothing', { minVersion: '2.0.0' }, { versionName: '1.4.0' }, 'none'],
  [
    'nor does one without a file for the device',
    { minVersion: '1.2.0', files: [{ ...releaseFile, abi: 'x86' }] },
    {},
    'none',
  ],
])('%s', (_, feed, installed, kind) => {
  expect(evaluateUpdate(feedWith(feed), { ...device, ...installed }).kind).toBe(kind);
});

test('a release that the device would refuse comes with a warning', () => {
  const feed = feedWith({ signerSha256: 'ab'.repeat(32) });
  const warningFor = (signers: string[]) => evaluateUpdate(feed, { ...device, signers }).signerWarning;
  expect(warningFor(['cd'.repeat(32)])).toContain('Jangan hapus aplikasi lama');
  expect(warningFor(['cd'.repeat(32), 'ab'.repeat(32)])).toBeNull();
  expect(warningFor([])).toBeNull();
});

test('the device gets the kind of build that it likes best', () => {
  const files = ['universal', 'armeabi-v7a'].map((abi) => ({ ...releaseFile, abi }));
  expect(chooseUpdateFile(feedWith({ files }), device.abis)?.abi).toBe('armeabi-v7a');
  expect(chooseUpdateFile(feedWith({ files }), ['x86'])?.abi).toBe('universal');
});
