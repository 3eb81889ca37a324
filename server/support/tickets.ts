/*
 * Stores support tickets with their messages and photos, and answers the installations that opened
 * them. requireInstall turns a key and a token into the context that the ticket functions work
 * with, and its install limits which tickets they reach. Changes go through addMessage and
 * setStatus, and readTicket then builds the answer from the database again. A device hears of a
 * change only because updated_at moves, so whatever changes a ticket has to move it too. Requests
 * may come twice: client ids and photo ids make the repeat harmless.
 */
import { randomInt } from 'node:crypto';
import { fail, hasCode } from '../../src/core/errors.ts';
import { keptDays } from '../../src/core/kept-days.ts';
import type { ReplyRequest, TicketAnswer, TicketRequest, TicketsAnswer } from '../../src/core/server-api/support.ts';
import { daysAgo, nowIso } from '../../src/core/time.ts';
import { hashOf, requireDevice } from '../access/tokens.ts';
import type { Device, ServerContext } from '../context.ts';
import type { Queries } from '../database/database.ts';
import { imageType } from '../photos.ts';
import { Refusal } from '../refusal.ts';
import { isProven, serverIsFull } from '../room.ts';
import { tellTeam } from './team-mail.ts';

/** An installation that asks for help. */
export interface SupportContext extends ServerContext {
  /**
   * The hash of the installation's key. Tickets are filed under it, so an installation finds them
   * only with the same key.
   */
  install: string;
  /** Null in a shop that this server doesn't know. */
  device: Device | null;
}

const reopenDays = 14;
/** Of all reports together. Anybody can make one: beyond that, only shops that the server has known for long add to it. */
const mostPhotoBytes = 2_000_000_000;

/** A token that the server doesn't know any more must not keep anybody from reporting just that. */
export async function requireInstall(server: ServerContext, key: string, token: string): Promise<SupportContext> {
  // Checked before the token, so a request without a usable key never gets to the database.
  if (!/^[\w-]{32,128}$/.test(key)) throw new Refusal(400, 'VALIDATION', 'Pemasangan aplikasi ini tidak dikenal.');
  // No token and an unknown one both give a null device. Other errors go on to the caller, an
  // expired token among them, so that the app can renew it.
  const device = token
    ? await requireDevice(server.database, token).catch((error) =>
        hasCode(error, 'UNAUTHENTICATED') ? null : fail(error),
      )
    : null;
  return { ...server, install: hashOf(key), device };
}

/** Where one ticket is. */
export interface TicketPlace {
  install: string;
  number: string;
}

export async function listTickets(
  { database, install }: SupportContext,
  { since }: { since: string },
): Promise<TicketsAnswer> {
  // A ticket changed at the very moment of since is included: it may come twice, but isn't missed.
  // With more than 200, those created last are kept.
  const rows = await database.query<{ number: string }>(
    'SELECT number FROM support_tickets WHERE install = $1 AND updated_at >= $2 ORDER BY created_at DESC LIMIT 200',
    [install, since],
  );
  // Three queries for each ticket, so a full list makes 600. Promise.all keeps the order of the
  // rows.
  return { tickets: await Promise.all(rows.map(({ number }) => readTicket(database, { install, number }))) };
}

/**
 * The same clientId from the same installation opens one ticket only. A repeat adds no message,
 * photo or mail and gets the ticket that is already there.
 */
export async function openTicket(context: SupportContext, report: TicketRequest): Promise<TicketAnswer> {
  const { database, install, device } = context;
  const { clientId, attachmentIds } = report;
  const now = nowIso();
  const number = await newNumber(database);
  const isNew = await database.transaction(async ({ query }) => {
    const added = await query(
      `INSERT INTO support_tickets (install, number, client_id, store_id, device_id, status, category,
         reporter_user_id, reporter_name, whatsapp, diag, created_at, updated_at)
       VALUES ($1, $2, $3, $4, $5, 'RECEIVED', $6, $7, $8, $9, $10::text::json, $11, $11)
       ON CONFLICT (install, client_id) DO NOTHING RETURNING number`,
      [
        ...[install, number, clientId, device?.storeId ?? null, device?.id ?? null, report.category],
        ...[report.reporterUserId, report.reporterName, report.whatsapp, JSON.stringify(report.diag), now],
      ],
    );
    // No row comes back when the client id was already known. The messages and photos were stored
    // along with that first ticket.
    if (added.length === 0) return false;
    // The text of the report becomes the first message. It takes the client id as its own, which
    // is what the photos below refer to.
    await addMessage({ query }, { install, number }, { id: clientId, text: report.text, isFromTeam: false, at: now });
    // Only announces the photos. Their bytes come later through keepTicketPhoto, which takes no id
    // that isn't listed here.
    for (const id of attachmentIds) {
      await query('INSERT INTO support_photos (install, number, id, message_id) VALUES ($1, $2, $3, $4)', [
        ...[install, number, id, clientId],
      ]);
    }
    await removeOldPhotos({ query });
    return true;
  });
  // After the transaction, so no mail goes out about a ticket that was rolled back.
  if (isNew) tellTeam(context, number, report);
  // Asked for by client id, because on a repeat the number drawn above was never stored.
  const [place] = await database.query<{ number: string }>(
    'SELECT number FROM support_tickets WHERE install = $1 AND client_id = $2',
    [install, clientId],
  );
  return readTicket(database, { install, number: (place as TicketPlace).number });
}

/** Of all tickets that nobody has touched for long, whoever reported them. Their devices hear of it as of any change. */
async function removeOldPhotos({ query }: Queries): Promise<void> {
  // Asking for photo IS NOT NULL leaves alone what was emptied before; otherwise old tickets would
  // come up as changed again and again. A photo that never arrived isn't marked as removed.
  await query(
    `WITH old AS (
       UPDATE support_photos old SET photo = NULL, removed = true FROM support_tickets ticket
       WHERE ticket.install = old.install AND ticket.number = old.number AND updated_at < $1 AND photo IS NOT NULL
       RETURNING old.install, old.number
     )
     UPDATE support_tickets ticket SET updated_at = $2 FROM old
     WHERE ticket.install = old.install AND ticket.number = old.number`,
    [daysAgo(keptDays.reportPhoto), nowIso()],
  );
}

/** The team and push messages know a ticket by its number alone. */
async function newNumber({ query }: Queries): Promise<string> {
  const day = nowIso().slice(0, 10).replaceAll('-', '');
  // On 2026-01-05 this gives TK-20260105- and six digits. The upper bound is exclusive, so they
  // run from 100000 to 999999 and never start with a zero.
  const number = `TK-${day}-${randomInt(10 ** 5, 10 ** 6)}`;
  const taken = await query('SELECT 1 FROM support_tickets WHERE number = $1', [number]);
  return taken.length > 0 ? newNumber({ query }) : number;
}

interface NewMessage {
  id: string;
  text: string;
  isFromTeam: boolean;
  at: string;
}

export async function addMessage(
  { query }: Queries,
  { install, number }: TicketPlace,
  { id, text, isFromTeam, at }: NewMessage,
): Promise<void> {
  // An id that the ticket already has is ignored, and the first text stays.
  await query(
    `INSERT INTO support_messages (install, number, id, from_team, text, at) VALUES ($1, $2, $3, $4, $5, $6)
     ON CONFLICT (install, number, id) DO NOTHING`,
    [install, number, id, isFromTeam, text, at],
  );
}

export async function replyToTicket(
  context: SupportContext,
  number: string,
  { clientId, text }: ReplyRequest,
): Promise<TicketAnswer> {
  const { database, install } = context;
  const place = { install, number };
  const { status, category, messages } = await readTicket(database, place);
  // Comes before the check for DONE, so a reply that was stored but whose answer got lost still
  // succeeds if the ticket has been closed since.
  if (messages.some(({ id }) => id === clientId)) return readTicket(database, place);
  if (status === 'DONE') {
    throw new Refusal(409, 'TICKET_CLOSED', 'Laporan ini sudah selesai. Buka lagi, atau buat laporan baru.');
  }
  // Message and status are stored together. setStatus is needed even when the status stays the
  // same, since addMessage alone doesn't move updated_at.
  await database.transaction(async (queries) => {
    await addMessage(queries, place, { id: clientId, text, isFromTeam: false, at: nowIso() });
    // The team has what it asked for.
    await setStatus(queries, place, status === 'NEED_INFO' ? 'IN_PROGRESS' : status);
  });
  tellTeam(context, number, { category, text });
  return readTicket(database, place);
}

/** Once it has arrived it stays as it is, whatever comes under its name. */
export async function keepTicketPhoto(
  { database, install, device }: SupportContext,
  number: string,
  id: string,
  photo: Uint8Array,
): Promise<TicketAnswer> {
  if (imageType(photo) === null) throw new Refusal(415, 'FILE_TYPE_INVALID', 'File ini bukan foto JPEG atau PNG.');
  const place = { install, number };
  const ticket = await readTicket(database, place);
  const known = ticket.messages.flatMap(({ attachments }) => attachments).find((attachment) => attachment.id === id);
  if (!known) throw new Refusal(404, 'PHOTO_NOT_FOUND', 'Foto tidak ditemukan');
  // Answers as if it had worked, so an upload may be repeated. A photo that was removed for its
  // age doesn't come back this way.
  if (known.uploaded || known.removed) return ticket;
  // Counts the bytes of all installations. Removed photos are null and add nothing.
  const [all] = await database.query<{ bytes: number }>(
    'SELECT coalesce(sum(octet_length(photo)), 0)::bigint AS bytes FROM support_photos',
  );
  // The new photo isn't in the sum yet, so the total can end above the limit by its size.
  if (!isProven(device) && all && all.bytes > mostPhotoBytes) throw serverIsFull();
  await database.transaction(async (queries) => {
    // Of two uploads at the same time, both of which found the photo missing, only the first is
    // written.
    await queries.query(
      'UPDATE support_photos SET photo = $4 WHERE install = $1 AND number = $2 AND id = $3 AND photo IS NULL',
      [install, number, id, photo],
    );
    // Keeps the status and is called for updated_at, which also starts the time until the photo's
    // removal anew.
    await setStatus(queries, place, ticket.status);
  });
  return readTicket(database, place);
}

/**
 * For an unknown number the update touches no row, and readTicket then refuses with
 * TICKET_NOT_FOUND.
 */
export async function closeTicket({ database, install }: SupportContext, number: string): Promise<TicketAnswer> {
  await setStatus(database, { install, number }, 'DONE');
  return readTicket(database, { install, number });
}

export async function reopenTicket({ database, install }: SupportContext, number: string): Promise<TicketAnswer> {
  const place = { install, number };
  // False both for a ticket that isn't closed and for one closed too long ago, so both get the
  // same refusal.
  const { canReopen } = await readTicket(database, place);
  if (!canReopen) {
    throw new Refusal(409, 'TICKET_CLOSED', 'Laporan ini tidak bisa dibuka lagi. Buat laporan baru.');
  }
  await setStatus(database, place, 'IN_PROGRESS');
  return readTicket(database, place);
}

/** Also marks the ticket as changed, which is how its device hears of it. */
export async function setStatus(
  { query }: Queries,
  { install, number }: TicketPlace,
  status: TicketAnswer['status'],
): Promise<void> {
  // Closing twice keeps the first closed_at: closed on the 5th and again on the 10th, it still
  // counts from the 5th. Any other status clears it, so a later closing starts a new period.
  await query(
    `UPDATE support_tickets SET status = $3, updated_at = $4,
       closed_at = CASE WHEN $3 <> 'DONE' THEN NULL ELSE coalesce(closed_at, $4) END
     WHERE install = $1 AND number = $2`,
    [install, number, status, nowIso()],
  );
}

type TicketRow = Omit<TicketAnswer, 'canReopen' | 'messages'>;
type MessageRow = { id: string; isFromTeam: boolean; text: string; at: string };
type PhotoRow = { id: string; messageId: string; uploaded: boolean; removed: boolean };

export async function readTicket({ query }: Queries, { install, number }: TicketPlace): Promise<TicketAnswer> {
  const [ticket] = await query<TicketRow>(
    `SELECT number, client_id AS "clientId", status, category, reporter_user_id AS "reporterUserId",
       reporter_name AS "reporterName", created_at AS "createdAt", updated_at AS "updatedAt",
       last_reply_at AS "lastReplyAt", closed_at AS "closedAt"
     FROM support_tickets WHERE install = $1 AND number = $2`,
    [install, number],
  );
  if (!ticket) throw new Refusal(404, 'TICKET_NOT_FOUND', 'Laporan tidak ditemukan');
  // The id decides between messages of the same moment, so the order is the same at each reading.
  const messages = await query<MessageRow>(
    `SELECT id, from_team AS "isFromTeam", text, at FROM support_messages
     WHERE install = $1 AND number = $2 ORDER BY at, id`,
    [install, number],
  );
  const photos = await query<PhotoRow>(
    `SELECT id, message_id AS "messageId", photo IS NOT NULL AS uploaded, removed FROM support_photos
     WHERE install = $1 AND number = $2 ORDER BY id`,
    [install, number],
  );
  // Times are compared as text, which needs both in the same ISO form. Closed on 2026-01-05 at
  // 02:00, a ticket can be reopened until just before 02:00 on 2026-01-19.
  return {
    ...ticket,
    canReopen: ticket.closedAt !== null && ticket.closedAt > daysAgo(reopenDays),
    messages: messages.map(({ id, isFromTeam, text, at }) => ({
      id,
      from: isFromTeam ? 'TEAM' : 'REPORTER',
      text,
      at,
      attachments: photos.filter(({ messageId }) => messageId === id).map(({ messageId: _, ...photo }) => photo),
    })),
  };
}
