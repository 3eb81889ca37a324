import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join, resolve } from 'node:path';

/**
 * Two processes on the same files would silently undo each other's writes. A socket, unlike a file with a process number,
 * also ends with its process when that is killed or the power fails.
 */
export async function reserveFolder(folder: string): Promise<void> {
  const path =
    process.platform === 'win32'
      ? `\\\\.\\pipe\\kovani-${createHash('sha256').update(resolve(folder)).digest('hex')}`
      : join(folder, 'in-use');
  if (await answers(path)) throw new Error(`Another server is using the folder ${folder}`);
  rmSync(path, { force: true });
  await new Promise<void>((done, refuse) => {
    createServer((caller) => caller.end())
      .on('error', refuse)
      .listen(path, done)
      .unref();
  });
}

const answers = (path: string): Promise<boolean> =>
  new Promise((done) => {
    const caller = connect(path, () => {
      caller.end();
      done(true);
    });
    caller.on('error', () => done(false));
  });
