import { createRoot } from 'react-dom/client';
import { watchUncaughtErrors } from '../core/screens/error-reports.ts';
import { App } from './screens/app.tsx';
import { StoreConnection } from './screens/store-connection.ts';

const worker = new Worker(new URL('./browser/worker.ts', import.meta.url), { type: 'module', name: 'store' });
const connection = new StoreConnection(worker);
watchUncaughtErrors();

createRoot(document.getElementById('app') as HTMLElement).render(<App connection={connection} />);

// The app starts without a connection once the browser keeps its files.
if (import.meta.env.PROD) void navigator.serviceWorker?.register('/sw.js');
