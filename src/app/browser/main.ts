import '../../platform/browser/array-copies.ts';

const startPage = document.getElementById('start');
startPage?.classList.add('loading');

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
  startPage?.classList.replace('loading', 'failed');
}

if (import.meta.env.PROD && navigator.serviceWorker) keepFiles(navigator.serviceWorker, 60_000);

/** The app starts without a connection once the browser keeps its files. After one lost answer it would keep none. */
function keepFiles(browser: ServiceWorkerContainer, pauseMs: number): void {
  browser.register('/sw.js').catch(() => undefined);
  setTimeout(async () => {
    const known = await browser.getRegistration();
    if (!known?.active) keepFiles(browser, 2 * pauseMs);
  }, pauseMs);
}
