import {
  adoptBuild,
  type BuildContents,
  dropOtherBuilds,
  findKeptFile,
  findStartPage,
  keepFile,
  startCache,
} from '../platform/browser/kept-builds.ts';

declare const self: ServiceWorkerGlobalScope;

/** TypeScript doesn't know it yet. */
interface InstallEvent extends ExtendableEvent {
  addRoutes?: (routes: readonly Route[]) => Promise<void>;
}

interface Route {
  condition: { urlPattern: { pathname: string; search?: string }; requestMode?: RequestMode };
  source: 'cache' | { cacheName: string };
}

/** Pages of customers and of the maker's team come from the server, also on the shop's own devices. */
const isServers = /^\/(api|c|toko|updates)\//;

/** Files that only some shops need, and only with a connection at first. Their names stay, whatever the server has by then. */
const isForLater = /^\/later\//;

// The first visit keeps the build that it came with. A changed service worker finds a build, and leaves it as it is.
self.addEventListener('install', (event: InstallEvent) => {
  event.waitUntil(keepFirstBuild());
  // Where the browser knows how, it starts the app from the cache by itself, and doesn't wait until this script runs.
  event.addRoutes?.([
    {
      condition: { urlPattern: { pathname: '/', search: '' }, requestMode: 'navigate' },
      source: { cacheName: startCache },
    },
    { condition: { urlPattern: { pathname: '/assets/*' } }, source: 'cache' },
  ]);
});

self.addEventListener('activate', (event) => {
  event.waitUntil(dropOtherBuilds());
});

self.addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== self.location.origin || isServers.test(pathname)) return;
  // Whatever address somebody opens, it is the app, unless it names a file.
  if (request.mode === 'navigate' && !pathname.includes('.'))
    event.respondWith(findStartPage().then((page) => page ?? fetch(request)));
  else event.respondWith(findKeptFile(request).then((file) => file ?? load(request, isForLater.test(pathname))));
});

async function keepFirstBuild(): Promise<void> {
  if (await findStartPage()) return;
  const build = (await (await fetchWhole('/build.json')).json()) as BuildContents;
  await adoptBuild(build, fetchWhole);
}

async function fetchWhole(path: string): Promise<Response> {
  const answer = await fetch(path);
  if (!answer.ok) throw new Error(`${path} can't be read: ${answer.status}`);
  return answer;
}

async function load(request: Request, isToBeKept: boolean): Promise<Response> {
  const answer = await fetch(request);
  // Without room for it the user has it this time.
  if (isToBeKept && answer.ok) await keepFile(request, answer.clone()).catch(() => undefined);
  return answer;
}
