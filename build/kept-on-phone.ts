import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build, type Plugin } from 'vite';
import { securityHeaders } from '../server/app.ts';
import { appIdentity } from '../src/core/identity.ts';
import type { BuildContents } from '../src/platform/browser/kept-builds.ts';
import { versionCodeOf } from '../src/updates/versions.ts';
import { builtFiles, withTypes } from './built-files.ts';

/** Writes what keeps the app on the phone: the service worker, and what it needs to know of this build. */
export const keptOnPhone = (folder: string): Plugin => ({
  name: 'kept-on-phone',
  apply: 'build',
  closeBundle: {
    sequential: true,
    async handler() {
      writeFileSync(join(folder, 'build.json'), JSON.stringify(contentsOf(folder)));
      await buildServiceWorker(folder);
    },
  },
});

const contentsOf = (folder: string): BuildContents => ({
  package: appIdentity.appId,
  versionCode: versionCodeOf(appIdentity.version),
  page: readFileSync(join(folder, 'index.html'), 'utf8'),
  files: withTypes(builtFiles(folder).filter((path) => path !== '/index.html' && !path.startsWith('/later/'))),
  headers: securityHeaders,
});

/** Apart from the app: its name never changes, and it shares no file that the server may have replaced. */
async function buildServiceWorker(folder: string): Promise<void> {
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      lib: { entry: 'src/service-worker/main.ts', formats: ['es'], fileName: () => 'sw.js' },
      target: 'chrome109',
      minify: true,
      outDir: folder,
      emptyOutDir: false,
    },
  });
}
