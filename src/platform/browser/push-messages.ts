import type { PushMessage, PushMessages } from '../push-messages.ts';

const askedKey = 'notifications-asked-at';
const pauseMs = 30 * 86_400_000;

/** The browser's service worker gets the messages, also while the app is closed, and hands them on. */
export const pushMessages: PushMessages = {
  async token(serverKey) {
    const subscriptions = (await navigator.serviceWorker?.getRegistration())?.pushManager;
    if (!subscriptions || !(await mayNotify())) return null;
    const options = { userVisibleOnly: true, applicationServerKey: serverKey };
    const subscription = await subscriptions.subscribe(options).catch(async () => {
      // The old one was for a server with another key.
      await (await subscriptions.getSubscription())?.unsubscribe();
      return subscriptions.subscribe(options);
    });
    return JSON.stringify(subscription);
  },

  launching() {
    const { search, pathname } = window.location;
    // Loading the page again must not open the same once more.
    if (search) window.history.replaceState(window.history.state, '', pathname);
    return Object.fromEntries(new URLSearchParams(search));
  },

  watch(hear) {
    navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<{ pushed?: PushMessage }>) => {
      if (data.pushed) hear(data.pushed);
    });
  },
};

/** Who has only closed the question is asked again, but not at every sign-in. */
async function mayNotify(): Promise<boolean> {
  if (Notification.permission !== 'default') return Notification.permission === 'granted';
  if (Date.now() - Number(localStorage.getItem(askedKey)) < pauseMs) return false;
  localStorage.setItem(askedKey, String(Date.now()));
  return (await Notification.requestPermission()) === 'granted';
}
