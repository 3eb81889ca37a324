import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join, resolve } from 'node:path';

/**
 * Two processes on the same files would silently undo each other's writes. A socket, unlike a file with a process number,
 * also ends with its process when that is killed or the power fails.
 */
export async function reserveFolder(folder: string): Promise<void> {
  const address =
    process.platform === 'win32'
      ? `\\\\.\\pipe\\kovani-${createHash('sha256').update(resolve(folder)).digest('hex')}`
      : 'in-use';
  if (await within(folder, () => answers(address))) throw new Error(`Another server is using the folder ${folder}`);
  rmSync(join(folder, 'in-use'), { force: true });
  await within(
    folder,
    () =>
      new Promise<void>((done, refuse) => {
        createServer((caller) => caller.end())
          .on('error', refuse)
          .listen(address, done)
          .unref();
      }),
  );
}

/** The address of a socket has room for a hundred letters, which the folder's own path may have: it is begun from there. */
function within<Result>(folder: string, begin: () => Result): Result {
  const from = process.cwd();
  process.chdir(folder);
  try {
    return begin();
  } finally {
    process.chdir(from);
  }
}

const answers = (path: string): Promise<boolean> =>
  new Promise((done) => {
    const caller = connect(path, () => {
      caller.end();
      done(true);
    });
    caller.on('error', () => done(false));
  });
