import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';

/** Only the app's own code runs in its page, whatever else gets into it. */
const contentSecurityPolicy = [
  "default-src 'self'",
  // SQLite is WebAssembly.
  "script-src 'self' 'wasm-unsafe-eval'",
  // Screens write their styles into the page.
  "style-src 'self' 'unsafe-inline'",
  // Photos come from the device, and a store may sync with a server elsewhere.
  "img-src 'self' blob:",
  "connect-src 'self' data: https:",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

/** With each file of the app, also where the device keeps it. */
export const securityHeaders = {
  'Content-Security-Policy': contentSecurityPolicy,
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
};

/**
 * Serves the built app from a folder, compressed as the build left it where the browser takes that. Files whose names
 * change with their content may be kept for good. New versions for phones that have the app lie apart.
 */
export function createServer(folder: string, updates = 'dist/updates'): Hono {
  const server = new Hono();
  server.use(async (context, next) => {
    await next();
    const isNamedByContent = context.res.ok && context.req.path.startsWith('/assets/');
    context.header('Cache-Control', isNamedByContent ? 'public, max-age=31536000, immutable' : 'no-cache');
    for (const [name, value] of Object.entries(securityHeaders)) context.header(name, value);
  });
  const withoutFolder = (path: string) => path.replace('/updates/', '/');
  server.use('/updates/*', serveStatic({ root: updates, rewriteRequestPath: withoutFolder }));
  server.use(serveStatic({ root: folder, precompressed: true }));
  return server;
}
