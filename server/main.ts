import { serve } from '@hono/node-server';
import { Hono } from 'hono';
import { createApi } from './api.ts';
import { createServer } from './app.ts';
import { openDatabase } from './database/open.ts';
import { createPages } from './directory/pages.ts';
import { logRequest } from './http.ts';
import { createOrderPages } from './order-page/routes.ts';
import { readSettings } from './settings.ts';
import { createSupportDesk } from './support/desk.ts';

const { env } = process;
const port = Number(env.PORT ?? 4173);
const database = await openDatabase(env.DATABASE_URL, env.DATA_FOLDER ?? 'data');
const context = { database, settings: readSettings(env) };
const server = new Hono()
  .use('/api/*', logRequest)
  .use('/c/*', logRequest)
  .use('/toko/*', logRequest)
  .route('/', createSupportDesk(context))
  .route('/', createApi(context))
  .route('/', createOrderPages(context))
  .route('/', createPages(database))
  .route('/', createServer('dist/app'));

serve({ fetch: server.fetch, port }, () => {
  console.log(`Kovani Bengkel: http://localhost:${port}`);
});
