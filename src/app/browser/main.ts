// The worker opens the store while the screens are still being loaded.
const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module', name: 'store' });

import('../screens/app.tsx').then(({ showApp }) => showApp(worker));

// The app starts without a connection once the browser keeps its files.
if (import.meta.env.PROD) void navigator.serviceWorker?.register('/sw.js');
