import type { BackupFiles } from '../backup-files.ts';
import { packInto } from './packed-file.ts';
import { nullWhenMissing } from './photo-files.ts';

/** Where the browser keeps what is written until the file is closed. It stays when the phone goes off before that. */
const isUnfinished = (name: string): boolean => name.endsWith('.crswap');

/** Backups are ordinary files of the browser's private file system, so that they can be shared without reading them. */
export async function openBackupFiles(): Promise<BackupFiles> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle('backups', { create: true });
  const open = async (name: string) => (await folder.getFileHandle(name)).getFile();
  const remove = async (name: string) => {
    await folder.removeEntry(name).catch(nullWhenMissing);
  };
  return {
    async list() {
      const files = [];
      for await (const name of folder.keys()) {
        // A backup that is being made removes others meanwhile.
        const file = isUnfinished(name) ? null : await open(name).catch(nullWhenMissing);
        // One that was never finished is empty.
        if (file && file.size > 0) files.push({ name, bytes: file.size });
      }
      return files;
    },
    create: async (name) => packInto(await (await folder.getFileHandle(name, { create: true })).createWritable()),
    open: (name) => open(name).catch(nullWhenMissing),
    remove,
    async requireRoom(bytes) {
      for await (const name of folder.keys()) if (isUnfinished(name)) await remove(name);
      // What the browser tells of its room doesn't depend on how full the phone is. So a file grows, without being written.
      const file = await (await folder.getFileHandle('room', { create: true })).createWritable();
      try {
        await file.truncate(bytes);
      } finally {
        await file.abort();
        await remove('room');
      }
    },
  };
}
