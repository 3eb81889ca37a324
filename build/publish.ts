import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32, deflateRawSync } from 'node:zlib';
import type { Plugin } from 'vite';
import { storedZip } from '../src/core/files/zip.ts';
import { appIdentity } from '../src/core/identity.ts';
import { finishWork } from '../src/core/long-work.ts';
import type { BuildContents } from '../src/platform/browser/kept-builds.ts';
import { parseUpdateFeed, type UpdateChannel } from '../src/updates/feed.ts';
import { versionCodeOf } from '../src/updates/versions.ts';
import { builtFiles, withTypes } from './built-files.ts';

/**
 * Each build is a release of the version in `package.json`, with what `release.json` says of it. A trial version is for
 * the phones that follow its channel; these get the stable ones too, unless they are further already.
 */
export const published = (builtApp: string, isTrial: boolean): Plugin => ({
  name: 'published',
  apply: 'build',
  closeBundle: {
    sequential: true,
    async handler() {
      const release = JSON.parse(readFileSync('release.json', 'utf8'));
      const offerTo = (channel: UpdateChannel) => publish(builtApp, updates, channel, appIdentity.version, release);
      if (!isTrial) await offerTo('stable');
      if (isTrial || latestTrial() <= versionCodeOf(appIdentity.version)) await offerTo('beta');
    },
  },
});

const updates = 'dist/updates';

function latestTrial(): number {
  const path = join(updates, 'beta/latest.json');
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).build : 0;
}

interface Release {
  /** The lowest version with which a shop may still work; empty when all may. */
  minVersion: string;
  notes: string[];
}

/** Offers a built app to the phones that follow a channel. */
export async function publish(
  builtApp: string,
  updatesFolder: string,
  channel: UpdateChannel,
  version: string,
  release: Release,
): Promise<void> {
  const folder = join(updatesFolder, channel);
  const build: BuildContents = JSON.parse(readFileSync(join(builtApp, 'build.json'), 'utf8'));
  const { package: app, versionCode } = build;

  const archive = await archiveOf(builtApp, build);
  const name = `${appIdentity.title.toLowerCase().replaceAll(' ', '-')}-${version}.apk`;
  const sha256 = createHash('sha256').update(archive).digest('hex');
  const files = [{ abi: 'universal', name, size: archive.length, sha256, versionCode }];
  const releaseDate = new Date().toISOString();
  const feed = JSON.stringify({ app, version, build: versionCode, ...release, releaseDate, files }, null, 2);
  // A mistake in the notes stops the build here, and no phone.
  parseUpdateFeed(feed, appIdentity.appId);

  mkdirSync(folder, { recursive: true });
  // Archives of earlier releases stay: a phone may be in the middle of one.
  writeFileSync(join(folder, name), archive);
  writeFileSync(join(folder, 'latest.json'), feed);
}

/** A ZIP of all that a phone needs of this build, also of what others load later. */
async function archiveOf(builtApp: string, build: BuildContents): Promise<Buffer> {
  const files = builtFiles(builtApp).filter((path) => !/^\/(build\.json|index\.html|sw\.js)$|\.br$/.test(path));
  const contents = [
    {
      path: '/build.json',
      content: Buffer.from(JSON.stringify({ ...build, files: withTypes(files) } satisfies BuildContents)),
    },
    ...files.map((path) => ({ path, content: readFileSync(join(builtApp, path)) })),
  ];
  const entries = contents.map(({ path, content }) => ({
    name: path.slice(1),
    data: [deflateRawSync(content, { level: 9 })],
    original: { size: content.length, crc: crc32(content) },
  }));
  return Buffer.concat((await finishWork(storedZip(entries))) as Uint8Array[]);
}
