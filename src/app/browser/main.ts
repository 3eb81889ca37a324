// The worker opens the store while the screens are still being loaded.
const worker = new Worker(new URL('./start-worker.ts', import.meta.url), { type: 'module', name: 'store' });
let isIncomplete = false;
worker.addEventListener('error', showHelp);
import('../screens/app.tsx').then(({ showApp }) => {
  // It would wait for ever for a worker that has failed before it could hear of that.
  if (!isIncomplete) showApp(worker);
}, showHelp);

/** A part of the app didn't come: the start page need not wait to say so. Once the app is shown, its own screens speak. */
function showHelp(): void {
  isIncomplete = true;
  document.getElementById('help')?.classList.add('now');
}

// The app starts without a connection once the browser keeps its files.
if (import.meta.env.PROD) void navigator.serviceWorker?.register('/sw.js');
