import { Hono } from 'hono';
import { createApi } from './api.ts';
import { createServer } from './app.ts';
import type { ServerContext } from './context.ts';
import { createPages } from './directory/pages.ts';
import { createOrderPages } from './order-page/routes.ts';
import { createSupportDesk } from './support/desk.ts';

/** The built app, what its devices ask, and the pages of customers and of the maker's team. */
export const createRoutes = (context: ServerContext): Hono =>
  new Hono()
    .route('/', createSupportDesk(context))
    .route('/', createApi(context))
    .route('/', createOrderPages(context))
    .route('/', createPages(context.database))
    .route('/', createServer('dist/app'));
