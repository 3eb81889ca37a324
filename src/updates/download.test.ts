import { beforeEach, expect, test, vi } from 'vitest';
import { openWorkshop } from '../testing/test-store.ts';
import { refuseWith, releaseContent, releaseFile, sendFrom, updateTools } from '../testing/test-updates.ts';
import { downloadUpdateFile } from './download.ts';

const { name, size } = releaseFile;
const partName = `${name}.part`;
let world: ReturnType<typeof updateTools>;
let cancel: AbortController;
let progress: number[];

beforeEach(() => {
  vi.useFakeTimers();
  world = updateTools(openWorkshop().call.updates);
  cancel = new AbortController();
  progress = [];
});

/** Lets the pauses between attempts pass, and gives how long they were together. */
async function download(): Promise<{ content?: Uint8Array; error?: Error; seconds: number }> {
  const start = Date.now();
  const work = downloadUpdateFile(world.tools, 'https://updates.test/app', releaseFile, cancel.signal, (received) =>
    progress.push(received),
  ).then(
    async (content) => ({ content: new Uint8Array(await content.arrayBuffer()) }),
    (error: Error) => ({ error }),
  );
  let isDone = false;
  void work.finally(() => {
    isDone = true;
  });
  while (!isDone) await vi.advanceTimersByTimeAsync(1000);
  return { ...(await work), seconds: Math.floor((Date.now() - start) / 1000) };
}

test('a download goes on where it was cut off, as often as it takes', async () => {
  const { device } = world;
  device.files.contents.set(partName, releaseContent.slice(0, 300));
  device.files.contents.set('app-1.2.0.apk', releaseContent);
  device.download = sendFrom(100);
  expect(await download()).toMatchObject({ content: releaseContent });
  expect(device.asked).toEqual([300, 400, 500, 600, 700, 800, 900]);
  expect([...device.files.contents.keys()]).toEqual([name]);

  progress = [];
  expect(await download()).toMatchObject({ content: releaseContent });
  expect(device.asked).toHaveLength(7);
  expect(progress).toEqual([size]);
});

test.each([
  ['of another file', new Uint8Array(size + 1), sendFrom()],
  ['that the server can not continue', releaseContent.slice(0, 300), () => sendFrom()(0)],
])('a part %s is fetched anew', async (_, part, answer) => {
  world.device.files.contents.set(partName, part);
  world.device.download = answer;
  expect(await download()).toMatchObject({ content: releaseContent });
});

test('six attempts in a row without progress end it, and the part stays', async () => {
  const { device } = world;
  device.files.contents.set(partName, releaseContent.slice(0, 300));
  device.download = refuseWith(500);
  const { error, seconds } = await download();
  expect(error).toMatchObject({ code: 'UPDATE_DOWNLOAD', message: expect.stringContaining('(Server menjawab 500)') });
  expect(device.asked).toHaveLength(6);
  expect(seconds).toBeGreaterThanOrEqual(2 + 4 + 6 + 8 + 10);
  expect(device.files.contents.get(partName)).toHaveLength(300);
});

test.each([
  ['longer', sendFrom(size + 1, new Uint8Array(size + 1))],
  ['shorter', (from: number) => (from > 0 ? refuseWith(416) : sendFrom(size - 1))(from)],
])('a server whose file is %s than the release tells is not asked for ever', async (_, answer) => {
  world.device.download = answer;
  expect(await download()).toMatchObject({ error: { code: 'UPDATE_DOWNLOAD' } });
  expect(world.device.asked.length).toBeLessThanOrEqual(6);
});

test('a file that is not the released one is deleted', async () => {
  const { device } = world;
  device.files.contents.set(partName, new Uint8Array(size));
  const { error } = await download();
  expect(error).toMatchObject({ code: 'UPDATE_CHECKSUM' });
  expect(device.files.contents.size).toBe(0);
});

test.each([
  ['while it waits to try again', refuseWith(500)],
  ['while pieces come', sendFrom(100)],
])('who gives up %s is heard at once', async (_, answer) => {
  world.device.download = (from) => {
    setTimeout(() => cancel.abort(), 500);
    return answer(from);
  };
  const { error, seconds } = await download();
  expect(error).toMatchObject({ code: 'UPDATE_CANCELLED', message: 'Unduhan dibatalkan.' });
  expect(seconds).toBeLessThan(2);
  expect(world.device.asked).toHaveLength(1);
});

const findNoRoom = () => Promise.reject(new DOMException('Quota exceeded', 'QuotaExceededError'));
const failToClose = () => Promise.reject(new TypeError('Cannot close an errored stream'));

test.each([
  ['comes', { writeFrom: async () => ({ write: findNoRoom, close: failToClose }) }],
  ['gets its name', { rename: findNoRoom }],
])('a phone that is full when the file %s says so at once', async (_, files) => {
  Object.assign(world.device.files, files);
  const { error, seconds } = await download();
  expect(error).toMatchObject({ code: 'STORAGE_FULL' });
  expect(seconds).toBeLessThan(2);
});
