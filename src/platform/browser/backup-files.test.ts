import { expect, test, vi } from 'vitest';
import { openBackupFiles } from './backup-files.ts';

test('a backup that is removed while all are listed is passed by', async () => {
  const missing = () => Promise.reject(new DOMException('', 'NotFoundError'));
  const files: Record<string, () => Promise<unknown>> = {
    'kept.sqlite': async () => ({ getFile: async () => new Blob(['12']) }),
    'gone.sqlite': missing,
    'going.sqlite': async () => ({ getFile: missing }),
  };
  const folder = { keys: () => Object.keys(files), getFileHandle: (name: string) => files[name]?.() };
  const getDirectory = async () => ({ getDirectoryHandle: async () => folder });
  vi.stubGlobal('navigator', { storage: { getDirectory } });
  expect(await (await openBackupFiles()).list()).toEqual([{ name: 'kept.sqlite', bytes: 2 }]);
});
