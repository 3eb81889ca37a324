import { insertRow } from '../core/database/rows.ts';
import { validationError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { getOwnReceivable } from './receivable-rows.ts';

/** Keeps what was said or agreed about a debt. */
export function addReceivableNote(context: RequestContext, receivableId: string, text: string): void {
  const note = text.trim();
  if (note === '') throw validationError('Catatan wajib diisi', 'note');
  if (note.length > 1000) throw validationError('Catatan maksimal 1000 karakter', 'note');
  writeReceivableNote(context, getOwnReceivable(context, receivableId).id, note);
}

export function writeReceivableNote(
  { database, session }: RequestContext,
  receivableId: string,
  note: string,
  at = nowIso(),
): void {
  const { userId } = session;
  insertRow(database, 'receivable_notes', { id: uuidV7(), receivable_id: receivableId, at, note, user_id: userId });
}
