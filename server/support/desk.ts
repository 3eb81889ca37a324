import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { basicAuth } from 'hono/basic-auth';
import { csrf } from 'hono/csrf';
import { html } from 'hono/html';
import { HTTPException } from 'hono/http-exception';
import { nowIso } from '../../src/core/time.ts';
import { categoryLabel, supportStatusLabels } from '../../src/support/ticket.ts';
import type { ServerContext } from '../context.ts';
import type { Database } from '../database/database.ts';
import { answerError, callerNetwork, readForm } from '../http.ts';
import { tellOfReply } from '../push-messages/tell-devices.ts';
import { RateLimit } from '../rate-limit.ts';
import { Refusal } from '../refusal.ts';
import * as requests from '../requests.ts';
import { addMessage, readTicket, setStatus, type TicketPlace } from './tickets.ts';

/** Two plain pages on which the maker's team reads problem reports and answers them. */
export function createSupportDesk(server: ServerContext): Hono {
  const { database, settings } = server;
  const desk = new Hono().basePath('/api/support');
  // The browser asks for the password when it gets the answer that belongs to that.
  desk.onError((error, context) =>
    error instanceof HTTPException ? error.getResponse() : answerError(error, context),
  );
  const { supportPassword } = settings;
  if (supportPassword === null) return desk;

  const visitors = new RateLimit(300, 600);
  desk.use(
    async (context, next) => {
      visitors.count(callerNetwork(context));
      await next();
      context.header('Cache-Control', 'no-store');
      context.header('X-Content-Type-Options', 'nosniff');
      context.header(
        'Content-Security-Policy',
        "default-src 'none'; img-src 'self'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
      );
    },
    basicAuth({ username: 'tim', password: supportPassword }),
    csrf(),
  );

  desk.get('/', async (context) => {
    const tickets = await database.query<Record<'number' | 'status' | 'category' | 'updatedAt', string>>(
      `SELECT number, status, category, updated_at AS "updatedAt" FROM support_tickets
       ORDER BY status = 'DONE', updated_at DESC LIMIT 200`,
    );
    const rows = tickets.map(
      ({ number, status, category, updatedAt }) =>
        html`<li><a href="/api/support/${number}">${number}</a> ${supportStatusLabels[status]} · ${category} · ${updatedAt}</li>`,
    );
    return context.html(page('Laporan', html`<ul>${rows}</ul>`));
  });

  desk.get('/:number', async (context) => {
    const place = await findTicket(database, context.req.param('number'));
    const { number, status, category, reporterName, messages } = await readTicket(database, place);
    const [about] = await database.query<{ whatsapp: string | null; storeId: string | null; diag: object | null }>(
      'SELECT whatsapp, store_id AS "storeId", diag FROM support_tickets WHERE install = $1 AND number = $2',
      [place.install, number],
    );
    const said = messages.map(
      ({ from, text, at, attachments }) => html`
        <h2>${from === 'TEAM' ? 'Tim Kovani' : (reporterName ?? 'Pelapor')} · ${at}</h2>
        <pre>${text}</pre>
        ${attachments
          .filter(({ uploaded }) => uploaded)
          .map(({ id }) => html`<img src="/api/support/${number}/photos/${id}" alt="" width="600" />`)}`,
    );
    const statuses = Object.entries(supportStatusLabels).filter(([key]) => key !== 'PENDING');
    const options = statuses.map(
      ([key, label]) => html`<option value="${key}" ${key === status ? 'selected' : ''}>${label}</option>`,
    );
    return context.html(
      page(
        number,
        html`<p>${categoryLabel(category)}</p>
          ${said}
          <form method="post">
            <p><textarea name="text" rows="8" cols="60" aria-label="Balasan"></textarea></p>
            <p><select name="status" aria-label="Status">${options}</select> <button>Kirim</button></p>
          </form>
          <pre>${JSON.stringify(about, null, 2)}</pre>`,
      ),
    );
  });

  desk.post('/:number', async (context) => {
    const { text, status } = await readForm(context, requests.teamReply);
    const reply = text.trim();
    const place = await findTicket(database, context.req.param('number'));
    await database.transaction(async (queries) => {
      const now = nowIso();
      if (reply !== '') {
        await addMessage(queries, place, { id: randomUUID(), text: reply, isFromTeam: true, at: now });
        await queries.query('UPDATE support_tickets SET last_reply_at = $3 WHERE install = $1 AND number = $2', [
          ...[place.install, place.number, now],
        ]);
      }
      await setStatus(queries, place, status);
    });
    if (reply !== '') void tellOfReply(server, place);
    return context.redirect(`/api/support/${place.number}`, 303);
  });

  desk.get('/:number/photos/:id', async (context) => {
    const { install, number } = await findTicket(database, context.req.param('number'));
    const [found] = await database.query<{ photo: Uint8Array<ArrayBuffer> | null }>(
      'SELECT photo FROM support_photos WHERE install = $1 AND number = $2 AND id = $3',
      [install, number, context.req.param('id')],
    );
    return found?.photo ? context.body(found.photo, 200, { 'Content-Type': 'image/jpeg' }) : context.notFound();
  });
  return desk;
}

/** The team knows a ticket by its number alone. */
async function findTicket({ query }: Database, number: string): Promise<TicketPlace> {
  const [place] = await query<TicketPlace>('SELECT install, number FROM support_tickets WHERE number = $1', [number]);
  if (!place) throw new Refusal(404, 'TICKET_NOT_FOUND', 'Laporan tidak ditemukan');
  return place;
}

const page = (title: string, content: unknown) =>
  html`<!doctype html><html lang="id"><meta charset="utf-8" /><title>${title}</title><style>pre { white-space: pre-wrap }</style>
    <h1>${title}</h1><p><a href="/api/support">Semua laporan</a></p>${content}</html>`;
