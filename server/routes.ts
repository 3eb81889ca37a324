import { Hono } from 'hono';
import { createApi } from './api.ts';
import { createServer } from './app.ts';
import type { ServerContext } from './context.ts';
import { createPages } from './directory/pages.ts';
import { FairShares } from './fair-shares.ts';
import { answerError, callerNetwork } from './http.ts';
import { createOrderPages } from './order-page/routes.ts';
import { RateLimit } from './rate-limit.ts';
import { Refusal } from './refusal.ts';
import { createSupportDesk } from './support/desk.ts';

/** The built app, what its devices ask, and the pages of customers and of the maker's team. */
export function createRoutes(server: ServerContext): Hono {
  const visitors = new RateLimit(100, 10);
  const shares = new FairShares();
  return new Hono()
    .onError((error, context) =>
      error instanceof Refusal ? context.text(error.message, error.status) : answerError(error, context),
    )
    .use('/toko/*', async (context, next) => {
      visitors.count(callerNetwork(context));
      await shares.take(context, null, next);
    })
    .route('/', createSupportDesk(server))
    .route('/', createApi(server, shares))
    .route('/', createOrderPages(server, shares))
    .route('/', createPages(server.database))
    .route('/', createServer('dist/app'));
}
