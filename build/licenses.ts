import { build, type Plugin, type Rolldown } from 'vite';

/** All that has libraries: the page, its workers and the service worker. */
const input = [
  'src/app/screens/app.tsx',
  'src/app/browser/worker.ts',
  'src/app/browser/backup-worker.ts',
  'src/service-worker/main.ts',
];
const fileName = 'later/licenses.txt';

/**
 * The notices that the libraries' licences ask for, at an address of their own, so that no first visit loads them. Vite
 * gathers those of the page only: here it bundles the workers like pages, and keeps nothing else of that.
 */
export const licenses: Plugin = {
  name: 'licenses',
  apply: 'build',
  async generateBundle() {
    const { output } = (await build({
      configFile: false,
      publicDir: false,
      logLevel: 'error',
      // Without their signatures, nothing that they export would be part of it.
      build: {
        license: { fileName },
        rolldownOptions: { input, preserveEntrySignatures: 'strict' },
        minify: false,
        write: false,
      },
    })) as Rolldown.RolldownOutput;
    const notices = output.find((file) => file.fileName === fileName) as Rolldown.OutputAsset;
    this.emitFile({ type: 'asset', fileName, source: notices.source });
  },
};
