import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress } from 'node:zlib';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { keptOnPhone } from './build/kept-on-phone.ts';
import { licenses } from './build/licenses.ts';
import { published } from './build/publish.ts';
import { colorSchemes } from './packages/kovani_mobile_ui/color-schemes.ts';
import { writeRegionFiles } from './server/regions/write-region-files.ts';
import { appIdentity } from './src/core/identity.ts';

/** Puts a compressed copy beside each file, for the server to send: the best compression takes too long for a visit. */
const compressed = (builtApp: string): Plugin => ({
  name: 'compressed',
  apply: 'build',
  closeBundle: {
    order: 'post',
    sequential: true,
    async handler() {
      const files = readdirSync(builtApp, { recursive: true, encoding: 'utf8' });
      const compressible = files.filter((file) => /\.(html|js|json|wasm|svg|webmanifest)$/.test(file));
      await Promise.all(
        compressible.map(async (file) => {
          const path = join(builtApp, file);
          writeFileSync(`${path}.br`, await promisify(brotliCompress)(readFileSync(path)));
        }),
      );
    },
  },
});

/** Before the app is built or served: it names the file as its own. */
const regions: Plugin = { name: 'regions', buildStart: writeRegionFiles };

/** What isn't part of the first download keeps its name, so that a build finds it even when the server has a later one. */
const output = {
  assetFileNames: ({ names }: { names: string[] }) =>
    names.includes('regions-id.json') ? 'later/[name][extname]' : 'assets/[name]-[hash][extname]',
};

export default defineConfig(({ mode }) => {
  // Whoever is new gets the last stable version: a trial leaves that where it is.
  const isTrial = mode === 'beta';
  const builtApp = isTrial ? 'dist/beta' : 'dist/app';
  return {
    plugins: [regions, react(), licenses, keptOnPhone(builtApp), published(builtApp, isTrial), compressed(builtApp)],
    define: { colorSchemes: JSON.stringify(colorSchemes(appIdentity.seedColor)) },
    optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
    worker: { format: 'es', rolldownOptions: { output } },
    // The store's server, when it runs beside: `npx tsx server/main.ts`.
    server: { proxy: { '/api': 'http://localhost:4173' } },
    build: {
      target: 'chrome109',
      outDir: builtApp,
      rolldownOptions: { output, checks: { bundlerTimings: false } },
      emptyOutDir: true,
      reportCompressedSize: false,
      // All screens in one file: the app keeps itself whole on the device anyway.
      chunkSizeWarningLimit: 1500,
    },
  };
});
