import { serve } from '@hono/node-server';
import { Hono } from 'hono';
import { openDatabase } from './database/open.ts';
import { logRequest } from './http.ts';
import { createRoutes } from './routes.ts';
import { readSettings } from './settings.ts';

const { env } = process;
const port = Number(env.PORT ?? 4173);
const database = await openDatabase(env.DATABASE_URL, env.DATA_FOLDER ?? 'data');
const context = { database, settings: readSettings(env) };
const server = new Hono()
  .use('/api/*', logRequest)
  .use('/c/*', logRequest)
  .use('/toko/*', logRequest)
  .route('/', createRoutes(context));

serve({ fetch: server.fetch, port }, () => {
  console.log(`Kovani Bengkel: http://localhost:${port}`);
});
