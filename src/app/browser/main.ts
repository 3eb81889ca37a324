// The worker opens the store while the screens are still being loaded.
const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module', name: 'store' });
worker.addEventListener('error', tellThatPartsAreMissing);
import('../screens/app.tsx').then(({ showApp }) => showApp(worker), tellThatPartsAreMissing);

/** A weak connection can lose a part of the app on its first visit. Once the app is shown, its own screens speak. */
function tellThatPartsAreMissing(): void {
  const start = document.getElementById('start');
  if (start) start.textContent = 'Aplikasi belum lengkap terunduh. Periksa koneksi internet, lalu buka lagi.';
}

// The app starts without a connection once the browser keeps its files.
if (import.meta.env.PROD) void navigator.serviceWorker?.register('/sw.js');
