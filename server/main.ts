import { existsSync } from 'node:fs';
import { statfs } from 'node:fs/promises';
import { serve } from '@hono/node-server';
import { Hono } from 'hono';
import type { ServerContext } from './context.ts';
import { openDatabase } from './database/open.ts';
import { logRequest } from './http.ts';
import { createRoutes } from './routes.ts';
import { readSettings } from './settings.ts';
import { warnOfFullStores } from './store-list.ts';

const { env } = process;
const port = Number(env.PORT ?? 4173);
const hostname = env.LISTEN_ADDRESS || undefined;
const folder = env.DATA_FOLDER ?? 'data';
const database = await openDatabase(env.DATABASE_URL, folder);
// With another Postgres there may be no such folder.
const watched = existsSync(folder) ? folder : '.';
const context: ServerContext = { database, settings: readSettings(env), disk: () => statfs(watched) };
const server = new Hono()
  .use('/api/*', logRequest)
  .use('/c/*', logRequest)
  .use('/toko/*', logRequest)
  .route('/', createRoutes(context));

serve({ fetch: server.fetch, port, hostname }, () => {
  console.log(`Kovani Bengkel: http://${hostname ?? 'localhost'}:${port}`);
});

const lookForFullStores = () =>
  warnOfFullStores(database, context.settings).catch(() => console.error('the stores could not be measured'));
void lookForFullStores();
setInterval(lookForFullStores, 24 * 3600 * 1000);
