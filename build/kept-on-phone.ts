import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build, type Plugin } from 'vite';
import { securityHeaders } from '../server/app.ts';
import type { BuildContents } from '../src/platform/browser/kept-builds.ts';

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

function contentsOf(folder: string): BuildContents {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((file) => file.isFile());
  const paths = files.map((file) => join(file.parentPath, file.name).slice(folder.length));
  return {
    page: readFileSync(join(folder, 'index.html'), 'utf8'),
    files: paths.filter((path) => path !== '/index.html' && !path.startsWith('/later/')),
    headers: securityHeaders,
  };
}

/** Apart from the app: its name never changes, and it shares no file that the server may have replaced. */
async function buildServiceWorker(folder: string): Promise<void> {
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      lib: { entry: 'src/service-worker/main.ts', formats: ['es'], fileName: () => 'sw.js' },
      target: 'chrome120',
      minify: true,
      outDir: folder,
      emptyOutDir: false,
    },
  });
}
