import { serve } from '@hono/node-server';
import { createServer } from './app.ts';

const port = Number(process.env.PORT ?? 4173);

serve({ fetch: createServer('dist/app').fetch, port }, () => {
  console.log(`Kovani Bengkel: http://localhost:${port}`);
});
