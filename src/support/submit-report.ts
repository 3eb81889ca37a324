/*
 * Turns a filled form into a queued report and tries to send it at once. The input is checked
 * first, then the photos are stored, then the queue entry is written, and only then is the queue
 * flushed. The flush gives no result, so the outcome is read from what it leaves behind: an error
 * in the queue, a ticket in the cache, or neither, which means the report waits. Input errors and
 * server refusals reach the form as the same kind of AppError.
 */
import { AppError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { stripPhotoMetadata } from '../core/photos/photo-metadata.ts';
import { deleteStoredPhoto, storePhoto } from '../core/photos/photo-store.ts';
import type { AppServices } from '../core/services.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { buildHealthSnapshot, diagnosticsText, type ReportedPlace } from './diagnostics.ts';
import { mostLetters, mostPictures } from './report-limits.ts';
import { flushSupportQueue } from './send-queue.ts';
import { enqueue, findQueued, removeQueued } from './support-queue.ts';
import type { SupportCategory } from './ticket.ts';
import { readTicketCache } from './ticket-cache.ts';

export interface ProblemReport {
  category: SupportCategory | null;
  text: string;
  whatsapp: string;
  /** JPEG files. */
  photos: Uint8Array[];
  /** Null when the user doesn't want to send technical details. */
  place: ReportedPlace | null;
}

export interface SentReport {
  clientId: string;
  /** Null while the report waits for a connection. */
  number: string | null;
}

/** What the form needs to know of the device. */
export function loadReportForm(services: AppServices, place: ReportedPlace) {
  return {
    whatsAppRequired: whatsAppRequired(services),
    diagnostics: diagnosticsText(buildHealthSnapshot(services, place)),
  };
}

/** A shop without a server account is nobody that the team could find. */
const whatsAppRequired = ({ serverAccess }: AppServices): boolean => serverAccess.apiToken() === null;

export async function submitReport(services: AppServices, report: ProblemReport): Promise<SentReport> {
  const { database, session, supportPhotos } = services;
  const { category, photos, place } = report;
  const text = report.text.trim();
  if (category === null) throw refusal('CATEGORY_REQUIRED', 'Pilih jenis kendala dulu.');
  // The limit is inclusive: 9 letters are too short, 10 pass.
  const length = checkTextLength(text, 10);
  if (length === 'TOO_SHORT')
    throw refusal('TEXT_TOO_SHORT', 'Ceritakan sedikit lebih panjang (paling sedikit 10 huruf).');
  if (length === 'TOO_LONG') throw refusal('TEXT_TOO_LONG', 'Cerita terlalu panjang (paling banyak 2.000 huruf).');
  // With a server account the typed number is ignored. Without one, a blank number becomes null
  // and is refused below.
  const whatsapp = whatsAppRequired(services) ? trimOrNull(report.whatsapp) : null;
  if (whatsAppRequired(services) && whatsapp === null)
    throw refusal('WHATSAPP_REQUIRED', 'Isi nomor WhatsApp supaya tim bisa menghubungi Anda.');
  if (photos.length > mostPictures) throw refusal('TOO_MANY_PICTURES', 'Paling banyak 3 gambar.');

  // Made on the device, so the report can be found in the queue and in the cache before it has a
  // number.
  const clientId = uuidV7();
  const attachmentIds = photos.map(() => uuidV7());
  // Covers all ids, also those whose photo wasn't stored yet when a step failed.
  const deletePhotos = () => Promise.all(attachmentIds.map((id) => deleteStoredPhoto(supportPhotos, id)));
  try {
    // Photos are stored before the report is queued: sendPhoto drops an id from the queue when it
    // finds no bytes for it.
    for (const [index, id] of attachmentIds.entries()) {
      await storePhoto(supportPhotos, id, stripPhotoMetadata(photos[index] as Uint8Array));
    }
    const body = {
      clientId,
      category,
      text,
      diag: place && buildHealthSnapshot(services, place),
      reporterUserId: session?.userId ?? null,
      reporterName: session?.name ?? null,
      whatsapp,
      attachmentIds,
    };
    // The ids are kept twice: the body names all photos for the server, while files shrinks as
    // they get through.
    enqueue(database, { kind: 'ticket', clientId, at: nowIso(), number: null, body, files: attachmentIds });
  } catch (error) {
    await deletePhotos();
    throw error;
  }

  // Returns at once when another flush is running; the report then stays queued and its number is
  // null.
  await flushSupportQueue(services);
  const waiting = findQueued(database, clientId);
  // The queue skips items with an error, so a refused report would stay there for good. It is
  // removed with its photos, and the server's reason goes to the form.
  if (waiting?.error) {
    removeQueued(database, clientId);
    await deletePhotos();
    throw refusal(waiting.error.code, waiting.error.message);
  }
  // The ticket is cached as soon as its text has arrived, so a number may be returned while photos
  // still wait.
  const sent = readTicketCache(database).tickets.find((ticket) => ticket.clientId === clientId);
  return { clientId, number: sent?.number ?? null };
}

/** The form shows all of them in one place, below its last field. */
const refusal = (code: string, message: string): AppError => new AppError(code, message, undefined, 'report');

/** Counts letters as people do, not as they are stored. */
export function checkTextLength(text: string, least: number): 'TOO_SHORT' | 'TOO_LONG' | null {
  // Splits by code point, not by UTF-16 unit: "ok👍" has a length of 4 but counts as 3.
  const length = Array.from(text.trim()).length;
  if (length < least) return 'TOO_SHORT';
  return length > mostLetters ? 'TOO_LONG' : null;
}
