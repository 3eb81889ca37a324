import { Hono } from 'hono';
import { createApi } from './api.ts';
import { createServer } from './app.ts';
import type { ServerContext } from './context.ts';
import { createPages } from './directory/pages.ts';
import { answerError, callerNetwork } from './http.ts';
import { createOrderPages } from './order-page/routes.ts';
import { RateLimit } from './rate-limit.ts';
import { Refusal } from './refusal.ts';
import { createSupportDesk } from './support/desk.ts';

/** The built app, what its devices ask, and the pages of customers and of the maker's team. */
export function createRoutes(server: ServerContext): Hono {
  const visitors = new RateLimit(100, 10);
  return new Hono()
    .onError((error, context) =>
      error instanceof Refusal ? context.text(error.message, error.status) : answerError(error, context),
    )
    .use('/toko/*', async (context, next) => {
      visitors.count(callerNetwork(context));
      await next();
    })
    .route('/', createSupportDesk(server))
    .route('/', createApi(server))
    .route('/', createOrderPages(server))
    .route('/', createPages(server.database))
    .route('/', createServer('dist/app'));
}
