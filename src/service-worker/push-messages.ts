import type { PushedNews } from '../core/server-api/push-messages.ts';
import type { PushMessage } from '../platform/push-messages.ts';

declare const self: ServiceWorkerGlobalScope;

self.addEventListener('push', (event) => {
  if (event.data) event.waitUntil(tell(event.data.json()));
});

self.addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(open(event.notification.data));
});

/** Whoever looks at the app hears of it there, everybody else by a notice. */
async function tell({ title, text, data }: PushedNews): Promise<void> {
  const window = await findAppWindow();
  if (window?.visibilityState === 'visible') handOver(window, { data, isOpened: false });
  else await self.registration.showNotification(title, { body: text, icon: '/icon-192.png', data });
}

async function open(data: PushedNews['data']): Promise<void> {
  const window = await findAppWindow();
  if (window) {
    handOver(window, { data, isOpened: true });
    await window.focus();
  } else {
    await self.clients.openWindow(`/?${new URLSearchParams(data)}`);
  }
}

/** The one that was used last. A shop's own pages for customers may be open beside it. */
async function findAppWindow(): Promise<WindowClient | undefined> {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  return windows.find(({ url }) => new URL(url).pathname === '/');
}

const handOver = (window: WindowClient, pushed: PushMessage): void => window.postMessage({ pushed });
