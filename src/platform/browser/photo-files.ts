import type { PhotoFiles } from '../photo-files.ts';

/** Photos lie in the browser's private file system, in folders of their own: SQLite keeps its folder to itself. */
export async function openPhotoFiles(folderName: 'photos' | 'store-pictures' | 'support'): Promise<PhotoFiles> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle(folderName, { create: true });
  const open = async (name: string) => (await folder.getFileHandle(name)).getFile();
  const readNames = async () => {
    const names: string[] = [];
    for await (const name of folder.keys()) names.push(name);
    return names;
  };
  return {
    names: readNames,
    async totalBytes() {
      const sizeOf = async (name: string) => (await open(name)).size;
      const sizes = await Promise.all((await readNames()).map((name) => sizeOf(name).catch(() => 0)));
      return sizes.reduce((sum, size) => sum + size, 0);
    },
    writtenAt: async (name) => new Date((await open(name)).lastModified),
    async read(name) {
      const file = await open(name).catch(nullWhenMissing);
      // A file is made empty and gets its bytes at the end: an empty one was never finished.
      return file && file.size > 0 ? new Uint8Array(await file.arrayBuffer()) : null;
    },
    async write(name, bytes) {
      const file = await folder.getFileHandle(name, { create: true });
      await new Blob([bytes as BlobPart]).stream().pipeTo(await file.createWritable());
    },
    remove: async (name) => {
      await folder.removeEntry(name).catch(nullWhenMissing);
    },
  };
}

/** For a file that may be gone. */
export function nullWhenMissing(error: Error): null {
  if (error.name === 'NotFoundError') return null;
  throw error;
}
