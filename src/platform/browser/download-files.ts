import type { DownloadFiles } from '../download-files.ts';
import { nullWhenMissing } from './photo-files.ts';

const openFolder = async () => (await navigator.storage.getDirectory()).getDirectoryHandle('updates', { create: true });

const open = async (name: string) => (await (await openFolder()).getFileHandle(name)).getFile();

const openToWrite = async (name: string, options?: FileSystemCreateWritableOptions) =>
  (await (await openFolder()).getFileHandle(name, { create: true })).createWritable(options);

const remove = async (name: string) => {
  await (await openFolder()).removeEntry(name).catch(nullWhenMissing);
};

export const downloadFiles: DownloadFiles = {
  async names() {
    const names: string[] = [];
    for await (const name of (await openFolder()).keys()) names.push(name);
    return names;
  },
  open: (name) => open(name).catch(nullWhenMissing),
  async writeFrom(name, place) {
    const file = await openToWrite(name, { keepExistingData: true });
    await file.truncate(place);
    await file.seek(place);
    return file;
  },
  // Not every browser can rename. A copy, too, has its content only once it is whole.
  async rename(name, newName) {
    await (await open(name)).stream().pipeTo(await openToWrite(newName));
    await remove(name);
  },
  remove,
};
