import { expect, test } from 'vitest';
import { appIdentity } from '../core/identity.ts';
import { releaseFeed, releaseFile } from '../testing/test-updates.ts';
import { parseUpdateFeed, updateFeedUrl, updateFileUrl } from './feed.ts';

const parse = (text: string) => parseUpdateFeed(text, appIdentity.appId);
const withFile = (changes: object) => releaseFeed({ files: [{ ...releaseFile, ...changes }] });

test.each([
  ['bukan JSON', 'versi 1.3.0'],
  ['bukan objek', '[]'],
  ['bukan untuk aplikasi ini (com.kovani.resto)', releaseFeed({ app: 'com.kovani.resto', version: '' })],
  ['versi', releaseFeed({ version: '1.2.3.4.5', build: 0 })],
  ['versi', releaseFeed({ version: undefined })],
  ['nomor build', releaseFeed({ build: 1.5 })],
  ['versi minimum', releaseFeed({ minVersion: 'baru' })],
  ['sidik penanda tangan', releaseFeed({ signerSha256: 'ab:cd', files: [] })],
  ['daftar file kosong', releaseFeed({ files: [] })],
  ['file', releaseFeed({ files: ['app.apk'] })],
  ['nama file', withFile({ name: '.x.apk' })],
  ['nama file', withFile({ name: 'app.zip', size: 0 })],
  ['ukuran file', withFile({ size: 0 })],
  ['sha256', withFile({ sha256: 'AB'.repeat(32) })],
  ['versionCode', withFile({ versionCode: '130' })],
  ['abi', withFile({ abi: 64 })],
])('a release is refused for its "%s"', (reason, text) => {
  expect(() => parse(text)).toThrow(
    expect.objectContaining({ code: 'UPDATE_FEED_INVALID', message: `Info pembaruan tidak valid: ${reason}` }),
  );
});

test('what a release leaves out or writes in its own way is read in one form', () => {
  const feed = parse(
    releaseFeed({ notes: ['a', 'b'], signerSha256: Array(32).fill('AB').join(':'), minVersion: null }),
  );
  expect(feed).toMatchObject({ notes: 'a\nb', signerSha256: 'ab'.repeat(32), minVersion: '', releaseDate: null });
  expect(parse(JSON.stringify(feed))).toEqual(feed);
  expect(parse(releaseFeed({ notes: 5 })).notes).toBe('');
  expect(parse(withFile({ abi: undefined })).files[0]?.abi).toBe('universal');
});

test('releases come from a folder of their channel, by a safe connection', () => {
  const base = 'https://updates.test/bengkel';
  expect(updateFeedUrl(base, 'beta').href).toBe(`${base}/beta/latest.json`);
  expect(updateFileUrl(`${base}/`, 'stable', releaseFile).href).toBe(`${base}/stable/${releaseFile.name}`);
  expect(updateFeedUrl('http://localhost:4173/updates', 'stable').port).toBe('4173');
  expect(() => updateFeedUrl('http://updates.test', 'stable')).toThrow('Alamat pembaruan harus https://');
  expect(() => updateFeedUrl(base, 'nightly')).toThrow('Kanal pembaruan tidak dikenal: nightly');
});
