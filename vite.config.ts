import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress } from 'node:zlib';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { VitePWA } from 'vite-plugin-pwa';
import { writeRegionFiles } from './server/regions/write-region-files.ts';

const builtApp = 'dist/app';

/** Puts a compressed copy beside each file, for the server to send: the best compression takes too long for a visit. */
const compressed: Plugin = {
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
};

/** Before the app is built or served: it names the file as its own. */
const regions: Plugin = { name: 'regions', buildStart: writeRegionFiles };

export default defineConfig({
  plugins: [
    regions,
    react(),
    VitePWA({
      // A new version waits until every window has closed: nobody is thrown out of a sale.
      registerType: 'prompt',
      injectRegister: null,
      manifest: {
        name: 'Kovani Bengkel',
        short_name: 'Bengkel',
        lang: 'id',
        start_url: '/',
        display: 'standalone',
        background_color: '#B91C1C',
        theme_color: '#B91C1C',
        icons: [
          { src: '/icon-192.png', sizes: '192x192', type: 'image/png' },
          { src: '/icon-512.png', sizes: '512x512', type: 'image/png' },
          { src: '/icon-512.png', sizes: '512x512', type: 'image/png', purpose: 'maskable' },
        ],
      },
      workbox: {
        globPatterns: ['**/*.{html,js,css,wasm,svg,png,webmanifest}'],
        maximumFileSizeToCacheInBytes: 4_000_000,
        // Pages of customers and of the maker's team come from the server, also on the shop's own devices.
        navigateFallbackDenylist: [/^\/(api|c|toko)\//],
        // Only who fills in the public profile needs it; from then on it is there without a connection too.
        runtimeCaching: [{ urlPattern: /\/assets\/regions-id-[\w-]+\.json$/, handler: 'CacheFirst' }],
      },
    }),
    compressed,
  ],
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  worker: { format: 'es' },
  // The store's server, when it runs beside: `npx tsx server/main.ts`.
  server: { proxy: { '/api': 'http://localhost:4173' } },
  build: {
    target: 'chrome120',
    outDir: builtApp,
    emptyOutDir: true,
    reportCompressedSize: false,
    // All screens in one file: the app keeps itself whole on the device anyway.
    chunkSizeWarningLimit: 1500,
  },
});
