import { type Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { compress } from 'hono/compress';
import type { ServerContext } from '../context.ts';
import { FairShares } from '../fair-shares.ts';
import { answerError, callerAddress, callerNetwork } from '../http.ts';
import { readPhoto } from '../photos.ts';
import { RateLimit } from '../rate-limit.ts';
import { Refusal } from '../refusal.ts';
import { answerEstimate, type CustomerAnswer } from './answer.ts';
import { findOrder } from './find-order.ts';
import { contentSecurityPolicy, messagePage, orderPage } from './page.ts';

/** The pages on which a shop's customers follow their orders and answer estimates. The code in the address opens one. */
export function createOrderPages(server: ServerContext, shares = new FairShares()): Hono {
  const pages = new Hono().basePath('/c');
  const visitors = new RateLimit(100, 10);
  pages.use(compress(), async (context, next) => {
    context.header('Cache-Control', 'no-store');
    context.header('Content-Security-Policy', contentSecurityPolicy);
    context.header('Referrer-Policy', 'no-referrer');
    context.header('X-Content-Type-Options', 'nosniff');
    context.header('X-Robots-Tag', 'noindex');
    visitors.count(callerNetwork(context));
    await shares.take(context, null, next);
  });
  pages.onError((error, context) => {
    if (error instanceof Refusal) return context.html(messagePage(error.message), error.status);
    void answerError(error, context);
    return context.html(messagePage('Halaman ini sedang bermasalah. Coba lagi sebentar lagi.'), 500);
  });

  const show = async (context: Context, refused: { error: Refusal; answer: CustomerAnswer } | null = null) => {
    const trackCode = context.req.param('code') ?? '';
    const found = await findOrder(server.database, trackCode);
    if (!found)
      throw new Refusal(
        404,
        'NOT_FOUND',
        'Order ini tidak ditemukan. Periksa tautannya, atau hubungi bengkel. Kendaraan baru masuk? Coba lagi beberapa menit lagi.',
      );
    const page = orderPage(found, trackCode, refused && { message: refused.error.message, answer: refused.answer });
    // As bytes, so that whoever asks for long pages has them made in their own time.
    const headers = { 'Content-Type': 'text/html; charset=UTF-8' };
    return context.body(new TextEncoder().encode(`${page}`), refused?.error.status ?? 200, headers);
  };

  pages.get('/:code', (context) => show(context));
  pages.post('/:code', bodyLimit({ maxSize: 100_000 }), async (context) => {
    const code = context.req.param('code');
    const form = await context.req.parseBody({ all: true });
    const answer = readAnswer(form);
    const caller = { address: callerAddress(context), browser: context.req.header('user-agent') ?? null };
    try {
      if (form.answer === 'ticked' && answer.approved.length === 0) {
        throw new Refusal(400, 'NOTHING_TICKED', 'Centang yang boleh dikerjakan, atau pilih "Tolak semua".');
      }
      await answerEstimate(server, code, answer, caller);
    } catch (error) {
      if (error instanceof Refusal) return show(context, { error, answer });
      throw error;
    }
    // Loading the page again then asks for it, and doesn't send the answer once more.
    return context.redirect(`/c/${encodeURIComponent(code)}`, 303);
  });
  pages.get('/:code/photos/:id', async (context) => {
    const found = await findOrder(server.database, context.req.param('code'));
    const id = found?.photos.find((photo) => photo.id === context.req.param('id'))?.id;
    if (!found || !id) throw new Refusal(404, 'PHOTO_NOT_FOUND', 'Foto tidak ditemukan');
    const device = { storeId: found.storeId };
    const { type, photo } = await readPhoto({ ...server, device }, { kind: 'workshop', id });
    return context.body(photo, 200, { 'Content-Type': type });
  });
  return pages;
}

function readAnswer(form: Record<string, unknown>): CustomerAnswer {
  const texts = (name: string) => [form[name]].flat().filter((value) => typeof value === 'string');
  const approved = form.answer === 'ticked' ? texts('approved') : [];
  return { digits: texts('digits')[0] ?? '', mark: texts('mark')[0] ?? '', approved };
}
