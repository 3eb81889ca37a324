import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { compress } from 'hono/compress';

/** Serves the built app from a folder. Files whose names change with their content may be kept for good. */
export function createServer(folder: string): Hono {
  const server = new Hono();
  server.use(compress());
  server.use(async (context, next) => {
    await next();
    const isNamedByContent = context.res.ok && context.req.path.startsWith('/assets/');
    context.header('Cache-Control', isNamedByContent ? 'public, max-age=31536000, immutable' : 'no-cache');
  });
  server.use(serveStatic({ root: folder }));
  return server;
}
