import { beforeEach, expect, test, vi } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import {
  releaseContent,
  releaseFeed,
  releaseFile,
  releaseFileOf,
  sendFrom,
  updateTools,
} from '../testing/test-updates.ts';
import { UpdateController } from './update-controller.ts';
import { prefsOfChannel } from './update-prefs.ts';

let store: TestStore;
let device: ReturnType<typeof updateTools>['device'];
let controller: UpdateController;

beforeEach(async () => {
  vi.setSystemTime('2026-03-10T03:00:00Z');
  store = openWorkshop();
  await startOn(store);
});

async function startOn({ call }: TestStore): Promise<void> {
  const world = updateTools(call.updates);
  device = world.device;
  controller = new UpdateController(world.tools);
  await controller.start();
}

const passHours = (hours: number) => vi.setSystemTime(Date.now() + hours * 60 * 60 * 1000);
const checkSilently = () => controller.checkForUpdate({ showErrors: false });

test('the app looks after each start, and then once a day', async () => {
  const lastCheck = () => controller.current().prefs.lastCheckAt;
  await controller.checkIfDue();
  const first = lastCheck();
  passHours(23);
  await controller.checkIfDue();
  expect(lastCheck()).toBe(first);

  passHours(1);
  device.feed = 503;
  await controller.checkIfDue();
  expect(controller.current()).toMatchObject({ error: null, phase: 'idle', prefs: { lastCheckAt: first } });
  device.feed = releaseFeed();
  await controller.checkIfDue();
  expect(lastCheck()).not.toBe(first);
});

test.each([
  [
    releaseFeed({ version: '1.0.0', files: [{ ...releaseFile, versionCode: 100 }] }),
    { info: 'Aplikasi sudah versi terbaru (1.0.0).' },
  ],
  [404, { info: 'Aplikasi sudah versi terbaru.', error: null, decision: null }],
  [503, { error: 'Server pembaruan menjawab 503. Coba lagi nanti.' }],
  ['<html>', { error: 'Info pembaruan tidak valid: bukan JSON' }],
  [releaseFeed(), { info: null, error: null, decision: { kind: 'optional' } }],
])('who asks for a new version reads what came of it (%#)', async (feed, seen) => {
  device.feed = feed;
  await controller.checkForUpdate();
  expect(controller.current()).toMatchObject({ ...seen, phase: 'idle' });
});

test('an offer waits for a free moment, and a day when it was put off', async () => {
  expect(controller.updateActionNow(false)).toBe('nothing');
  await checkSilently();
  expect(controller.updateActionNow(true)).toBe('wait');
  expect(controller.updateActionNow(false)).toBe('offer');

  await controller.postponeUpdate();
  passHours(2);
  expect(controller.updateActionNow(false)).toBe('nothing');
  device.feed = releaseFeed({ version: '1.3.1' });
  await checkSilently();
  expect(controller.updateActionNow(false)).toBe('offer');
  await controller.postponeUpdate();
  passHours(25);
  expect(controller.updateActionNow(false)).toBe('offer');
});

test('a forced update is known again after a start without a connection, until the shop needs it no more', async () => {
  device.feed = releaseFeed({ minVersion: '1.2.0' });
  await checkSilently();
  await controller.postponeUpdate();
  await startOn(store);
  expect(controller.updateActionNow(true)).toBe('wait');
  expect(controller.updateActionNow(false)).toBe('block');
  controller.markBlockShown();

  device.feed = releaseFeed();
  await checkSilently();
  expect(controller.current().blockShown).toBe(false);
});

test('another channel begins with nothing known', async () => {
  await checkSilently();
  await controller.postponeUpdate();
  await controller.setChannel('beta');
  expect(controller.current()).toMatchObject({ decision: null, prefs: prefsOfChannel('beta') });
  await startOn(store);
  expect(controller.current().prefs).toEqual(prefsOfChannel('beta'));
});

test('settings that can not be read are as good as none', async () => {
  writeSetting(store.database, 'update.mobile', {
    channel: 'nightly',
    lastCheckAt: 'yesterday',
    postponedVersion: '1.3.0',
    lastFeed: JSON.parse(releaseFeed({ app: 'com.kovani.resto' })),
  });
  await startOn(store);
  expect(controller.current().prefs).toEqual({ ...prefsOfChannel('stable'), postponedVersion: '1.3.0' });
});

test('a new version is fetched, checked and installed after a backup', async () => {
  const phases = new Set<string>();
  let drawn = 0;
  controller.watch(() => {
    phases.add(controller.current().phase);
    drawn += 1;
  });
  const install = vi.spyOn(device.installer, 'install');
  install.mockImplementation(async () => {
    expect([...store.backupFiles.files.keys()]).toEqual([expect.stringContaining('-sebelum-pembaruan.sqlite')]);
    return { status: 'ok', code: 0 };
  });
  await checkSilently();
  controller.attend();
  await controller.downloadUpdate();
  expect([...phases]).toEqual(['checking', 'idle', 'downloading', 'verifying', 'installing']);
  expect(controller.current()).toMatchObject({ info: 'Pembaruan terpasang.', received: 1000, total: 1000 });
  expect(drawn).toBeLessThan(120);
});

test('who has gone on working is not thrown out of it when the download is done', async () => {
  const install = vi.spyOn(device.installer, 'install');
  await checkSilently();
  const leave = controller.attend();
  const download = controller.downloadUpdate();
  leave();
  await download;
  expect(install).not.toHaveBeenCalled();

  controller.attend();
  await controller.installDownloaded();
  expect(install).toHaveBeenCalledOnce();
  expect(device.asked).toEqual([0]);
});

test('what was downloaded before a newer release came is not installed in its place', async () => {
  await checkSilently();
  await controller.downloadUpdate();
  const content = releaseContent.toReversed();
  device.feed = releaseFeed({ version: '1.4.0', files: [releaseFileOf(content, 'app-1.4.0.apk')] });
  device.download = sendFrom(content.length, content);
  await checkSilently();

  controller.attend();
  const install = vi.spyOn(device.installer, 'install');
  await controller.installDownloaded();
  const installed = await install.mock.calls[0]?.[0].arrayBuffer();
  expect(new Uint8Array(installed as ArrayBuffer)).toEqual(content);
});

test.each([
  [null, 'File pembaruan tidak bisa dibaca. Silakan unduh ulang.'],
  [{ package: 'com.kovani.resto' }, 'File ini bukan pembaruan Kovani Bengkel.'],
  [{ versionCode: 129 }, 'Isi file tidak sesuai info pembaruan. Hubungi penjual.'],
])('a file with %j is refused', async (changes, error) => {
  const facts = { package: 'com.kovani.workshop', versionCode: 130, signers: [], ...changes };
  device.installer.packageFacts = async () => changes && facts;
  await checkSilently();
  await controller.downloadUpdate();
  expect(controller.current()).toMatchObject({ phase: 'idle', error, downloaded: null });
});

test.each([
  [{ status: 'cancelled', code: 0 }, { info: 'Pemasangan dibatalkan. Tekan "Pasang" untuk mencoba lagi.' }, true],
  [{ status: 'failed', code: -103 }, { error: 'File pembaruan rusak. Tekan "Unduh ulang" lalu coba lagi.' }, false],
  [{ status: 'failed', code: -4 }, { error: expect.stringContaining('Memori HP penuh.') }, true],
  [{ status: 'failed', code: 12 }, { error: expect.stringContaining('gagal dipasang (kode 12). Coba lagi') }, true],
  [{ status: 'failed', code: 0 }, { error: expect.stringContaining('gagal dipasang. Coba lagi') }, true],
  [new Error('no answer'), { error: 'Pembaruan gagal: no answer' }, true],
] as const)('an installation that ends with %j can be tried again', async (result, seen, isKept) => {
  device.installer.install = async () => {
    if (result instanceof Error) throw result;
    return result;
  };
  await checkSilently();
  controller.attend();
  await controller.downloadUpdate();
  expect(controller.current()).toMatchObject({ ...seen, phase: 'idle' });
  expect(device.files.contents.has(releaseFile.name)).toBe(isKept);
});

test('who has just allowed it needs no further tap', async () => {
  const canInstall = vi.spyOn(device.installer, 'canInstall').mockResolvedValue(false);
  await checkSilently();
  controller.attend();
  await controller.downloadUpdate();
  await controller.resumePendingInstall();
  expect(controller.current().phase).toBe('needPermission');
  canInstall.mockResolvedValue(true);
  await controller.resumePendingInstall();
  expect(controller.current().info).toBe('Pembaruan terpasang.');
});

test('who wants the update while the app is still looking gets what it finds', async () => {
  const check = checkSilently();
  await controller.downloadUpdate();
  await check;
  expect(controller.current().downloaded).toEqual(releaseFile);

  device.feed = releaseFeed({ version: '0.9.0' });
  const laterCheck = checkSilently();
  await controller.downloadUpdate();
  await laterCheck;
  expect(device.asked).toEqual([0]);
});

test('a download can be cancelled and taken up again', async () => {
  await checkSilently();
  device.download = (from) => {
    controller.cancelDownload();
    return sendFrom()(from);
  };
  await controller.downloadUpdate();
  expect(controller.current()).toMatchObject({ phase: 'idle', info: 'Unduhan dibatalkan.', error: null });
  device.download = sendFrom();
  await controller.downloadUpdate();
  expect(controller.current().downloaded).toEqual(releaseFile);
});
