import { createHash } from 'node:crypto';
import { appIdentity } from '../core/identity.ts';
import type { DownloadFiles } from '../platform/download-files.ts';
import type { Download } from '../platform/http.ts';
import type { AppInstaller } from '../updates/app-installer.ts';
import type { UpdateFile } from '../updates/feed.ts';
import type { UpdateTools } from '../updates/update-controller.ts';

/** What the server has of a release: as many bytes as it takes to be cut into pieces. */
export const releaseContent = Uint8Array.from({ length: 1000 }, (_, index) => index % 251);

export const releaseFileOf = (content: Uint8Array, name = 'app-1.3.0.apk'): UpdateFile => ({
  abi: 'universal',
  name,
  size: content.length,
  sha256: createHash('sha256').update(content).digest('hex'),
  versionCode: 130,
});

export const releaseFile = releaseFileOf(releaseContent);

export const releaseFeed = (changes: object = {}): string =>
  JSON.stringify({ app: appIdentity.appId, version: '1.3.0', build: 130, files: [releaseFile], ...changes });

/** A folder for downloads in memory. */
class MemoryDownloadFiles implements DownloadFiles {
  readonly contents = new Map<string, Uint8Array<ArrayBuffer>>();

  names = async () => [...this.contents.keys()];

  async open(name: string) {
    const content = this.contents.get(name);
    return content ? new Blob([content]) : null;
  }

  async writeFrom(name: string, place: number) {
    const pieces = [(this.contents.get(name) ?? new Uint8Array()).slice(0, place)];
    return {
      write: async (piece: Uint8Array<ArrayBuffer>) => void pieces.push(piece),
      close: async () => void this.contents.set(name, new Uint8Array(Buffer.concat(pieces))),
    };
  }

  async rename(name: string, newName: string) {
    this.contents.set(newName, this.contents.get(name) ?? new Uint8Array());
    this.contents.delete(name);
  }

  async remove(name: string) {
    this.contents.delete(name);
  }
}

/** How the server answers one request for the file; `from` is where it shall begin. */
export type AnswerDownload = (from: number) => Download;

/** An answer with the content from there on, of which so many bytes arrive. */
export const sendFrom =
  (arriving = releaseContent.length, content = releaseContent): AnswerDownload =>
  (from) => ({
    status: from > 0 ? 206 : 200,
    pieces: inPieces(content.slice(from, from + arriving)),
  });

export const refuseWith =
  (status: number): AnswerDownload =>
  () => ({ status, pieces: inPieces(new Uint8Array()) });

async function* inPieces(content: Uint8Array<ArrayBuffer>) {
  for (let start = 0; start < content.length; start += 2) yield content.slice(start, start + 2);
}

/** A device with version 1.0.0, and a server that offers 1.3.0. */
export function updateTools(store: UpdateTools['store']) {
  const asked: number[] = [];
  const device = {
    asked,
    /** What the server says is new; a number is a status without a feed. */
    feed: releaseFeed() as string | number,
    download: sendFrom(),
    files: new MemoryDownloadFiles(),
    installer: {
      installed: async () => ({ versionName: '1.0.0', versionCode: 100, signers: [], abis: ['universal'] }),
      packageFacts: async () => ({ package: appIdentity.appId as string, versionCode: 130, signers: [] }),
      canInstall: async () => true,
      openInstallSettings: async () => undefined,
      install: async () => ({ status: 'ok', code: 0 }),
      finished: async () => null,
    } as AppInstaller,
  };
  const tools: UpdateTools = {
    store,
    base: 'https://updates.test/bengkel',
    files: device.files,
    installer: device.installer,
    sendRequest: async () => {
      const { feed } = device;
      return typeof feed === 'number' ? new Response('', { status: feed }) : new Response(feed);
    },
    startDownload: async (_, { headers }) => {
      const from = Number(/^bytes=(\d+)-$/.exec(headers.Range ?? '')?.[1] ?? 0);
      asked.push(from);
      return device.download(from);
    },
  };
  return { device, tools };
}
