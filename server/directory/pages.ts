import { Hono } from 'hono';
import type { Database } from '../database/database.ts';
import { missingPage, outletPage } from './outlet-page.ts';
import { findOutletPage } from './public-outlets.ts';

/** The pages on which customers find a shop. They hold no script, and nothing may get one into them. */
export function createPages(database: Database): Hono {
  const pages = new Hono();
  pages.get('/toko/:city/:slug', async (context) => {
    context.header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'");
    context.header('X-Content-Type-Options', 'nosniff');
    context.header('Cache-Control', 'no-cache');
    const outlet = await findOutletPage(database, context.req.param('slug'));
    return outlet ? context.html(outletPage(outlet)) : context.html(missingPage, 404);
  });
  return pages;
}
