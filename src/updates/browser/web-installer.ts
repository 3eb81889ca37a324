import * as v from 'valibot';
import { fail, hasCode, validationError } from '../../core/errors.ts';
import { appIdentity } from '../../core/identity.ts';
import { readJson, type Shape } from '../../core/json.ts';
import { ZipReader } from '../../data_io/import/file/zip-reader.ts';
import { adoptBuild, type BuildContents, dropOtherBuilds } from '../../platform/browser/kept-builds.ts';
import type { AppInstaller } from '../app-installer.ts';
import { versionCodeOf } from '../versions.ts';

const buildShape: Shape<BuildContents> = v.object({
  package: v.string(),
  versionCode: v.number(),
  page: v.string(),
  files: v.record(v.string(), v.string()),
  headers: v.record(v.string(), v.string()),
});

/** Outlives the reload, and nothing more. */
const installedKey = 'update-installed';

/** A browser installs nothing: the new build takes the place of the one that it keeps, and the app starts again. */
export const webInstaller: AppInstaller = {
  installed: async () => ({
    versionName: appIdentity.version,
    versionCode: versionCodeOf(appIdentity.version),
    signers: [],
    abis: ['universal'],
  }),
  packageFacts: (file) =>
    openArchive(file).then(
      ({ build }) => ({ package: build.package, versionCode: build.versionCode, signers: [] }),
      () => null,
    ),
  canInstall: async () => true,
  openInstallSettings: async () => undefined,
  install: async (file) => {
    try {
      await unpack(file);
    } catch (error) {
      return { status: 'failed', code: failureCode(error) };
    } finally {
      // Either the old build or what there is of the new one.
      await dropOtherBuilds();
    }
    sessionStorage.setItem(installedKey, '');
    window.location.reload();
    return new Promise(() => undefined);
  },
  finished: async () => {
    const isInstalled = sessionStorage.getItem(installedKey) !== null;
    sessionStorage.removeItem(installedKey);
    return isInstalled ? { status: 'ok', code: 0 } : null;
  },
};

async function openArchive(file: Blob) {
  const archive = new ZipReader(new Uint8Array(await file.arrayBuffer()));
  const build = readJson(await archive.text('build.json'), buildShape) ?? fail(validationError('no build of an app'));
  return { archive, build };
}

async function unpack(file: Blob): Promise<void> {
  const { archive, build } = await openArchive(file);
  await adoptBuild(build, async (path, contentType) => {
    const headers = { ...build.headers, 'Content-Type': contentType };
    return new Response(await archive.content(path.slice(1)), { headers });
  });
}

/** In the numbers of Android's installer. What neither the file nor the space is to blame for goes on as it came. */
function failureCode(error: unknown): number {
  if (error instanceof Error && error.name === 'QuotaExceededError') return -4;
  return hasCode(error, 'VALIDATION') ? -2 : fail(error as Error);
}
