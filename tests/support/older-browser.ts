import { Hono } from 'hono';
import { createServer } from '../../server/app.ts';

/** What the app uses and Chrome 109 doesn't have. */
export const missingInChrome109 = ['toReversed', 'toSorted', 'toSpliced', 'with'].map(
  (name) => `Array.prototype.${name}`,
);

/** Serves the built app to a browser in which neither its page nor its worker finds these functions. */
export function serveWithout(missing: readonly string[]): Hono {
  const app = createServer('dist/app');
  const server = new Hono().get('/assets/:file{(index|start-worker)-.+}', async ({ req, body }) => {
    const script = await (await app.request(req.path)).text();
    const removals = missing.map((name) => `delete ${name};`);
    return body([...removals, script].join(''), 200, { 'Content-Type': 'text/javascript' });
  });
  return server.route('/', app);
}
