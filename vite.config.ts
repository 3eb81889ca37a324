import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { VitePWA } from 'vite-plugin-pwa';

export default defineConfig({
  plugins: [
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
      },
    }),
  ],
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  worker: { format: 'es' },
  build: {
    target: 'chrome120',
    outDir: 'dist/app',
    emptyOutDir: true,
    reportCompressedSize: false,
    // All screens in one file: the app keeps itself whole on the device anyway.
    chunkSizeWarningLimit: 1500,
  },
});
