import type { BackupFiles } from '../backup-files.ts';
import { nullWhenMissing } from './photo-files.ts';

/** Backups are ordinary files of the browser's private file system, so that they can be shared without reading them. */
export async function openBackupFiles(): Promise<BackupFiles> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle('backups', { create: true });
  const open = async (name: string) => (await folder.getFileHandle(name)).getFile();
  return {
    async list() {
      const files = [];
      for await (const name of folder.keys()) files.push({ name, bytes: (await open(name)).size });
      // One that was never finished is empty.
      return files.filter(({ bytes }) => bytes > 0);
    },
    create: async (name) => (await folder.getFileHandle(name, { create: true })).createWritable(),
    open: (name) => open(name).catch(nullWhenMissing),
    remove: async (name) => {
      await folder.removeEntry(name).catch(nullWhenMissing);
    },
  };
}
