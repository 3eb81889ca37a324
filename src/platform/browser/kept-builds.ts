/**
 * The app lies whole in the browser's cache storage, each build in a cache of its own. The page that starts the app lies
 * apart from them: putting another one in its place is the single write that changes the build.
 */

export const startCache = 'start';
const startPage = '/';
const cacheHeader = 'X-Build-Cache';

/** What a build says of itself, in its `build.json`. Apps of any age read that: what stands here stays as it is. */
export interface BuildContents {
  /** The app that it is a build of. */
  package: string;
  versionCode: number;
  /** Stands here itself, so that page and files belong together even while a server is getting a new build. */
  page: string;
  /** What the app needs to work without a connection: the kind of content by path. */
  files: Record<string, string>;
  /** What the browser must know of each file, as the server says it. */
  headers: Record<string, string>;
}

export const findStartPage = () => caches.match(startPage, { cacheName: startCache });

/** The names of files tell builds apart, and a window that was open before a change still finds those of its own. */
export const findKeptFile = (request: Request) => caches.match(request, { ignoreVary: true });

/** Stores a build, and has the app start with it from then on. Cut off at any moment, the app is as it was. */
export function adoptBuild(
  build: BuildContents,
  read: (path: string, contentType: string) => Promise<Response>,
): Promise<void> {
  return withBuilds(async () => {
    const name = `build-${crypto.randomUUID()}`;
    const cache = await caches.open(name);
    for (const [path, contentType] of Object.entries(build.files)) await cache.put(path, await read(path, contentType));
    const headers = { ...build.headers, 'Content-Type': 'text/html; charset=utf-8', [cacheHeader]: name };
    await (await caches.open(startCache)).put(startPage, new Response(build.page, { headers }));
  });
}

/** Keeps a file with the build that is in use. */
export async function keepFile(request: Request, answer: Response): Promise<void> {
  const name = await nameInUse();
  if (name) await (await caches.open(name)).put(request, answer);
}

/** Whether another build has taken the place of the one that a running file belongs to. */
export async function isReplaced(address: string): Promise<boolean> {
  const name = await nameInUse();
  return typeof name === 'string' && !(await caches.match(address, { cacheName: name }));
}

/** Frees the space of builds that are no longer in use, or were never stored whole. */
export function dropOtherBuilds(): Promise<void> {
  return withBuilds(async () => {
    const kept = [startCache, await nameInUse()];
    const others = (await caches.keys()).filter((name) => !kept.includes(name));
    await Promise.all(others.map((name) => caches.delete(name)));
  });
}

const nameInUse = async () => (await findStartPage())?.headers.get(cacheHeader);

/** Nobody clears up while another window or the service worker stores a build. */
const withBuilds = (work: () => Promise<void>): Promise<void> => navigator.locks.request('kovani-builds', work);
