/*
 * Decides whether the signed-in user may reach a document, by comparing its outlet with those the
 * user is assigned to. Check, refusal and name all resolve the outlet in the same way, so the
 * message names the one that was compared.
 */
import { liveAllowedLocationIds } from './access.ts';
import type { AppDatabase } from './database/database.ts';
import { AppError } from './errors.ts';
import { findLocation } from './outlets.ts';
import type { RequestContext } from './request-context.ts';

/** A document without an outlet belongs to the main one. */
export function mayAccessOutlet({ database, session }: RequestContext, locationId: string | null): boolean {
  // Looked up by user id at each check; null means no restriction.
  const allowed = liveAllowedLocationIds(database, session.userId);
  return allowed === null || allowed.includes(documentOutletId(database, locationId) ?? '');
}

/** For whoever opens or changes a document: those of other outlets are out of reach. */
export function requireOwnOutletDocument(context: RequestContext, locationId: string | null): void {
  if (mayAccessOutlet(context, locationId)) return;
  const name = documentOutletName(context.database, locationId);
  throw new AppError('OTHER_OUTLET', `Dokumen ini milik cabang ${name} — di luar akses Anda`);
}

export const documentOutletName = (database: AppDatabase, locationId: string | null): string =>
  findLocation(database, documentOutletId(database, locationId))?.name ?? 'lain';

/**
 * Only null leads to the default outlet. Another id is returned unchecked, even if no such outlet
 * exists.
 */
const documentOutletId = (database: AppDatabase, locationId: string | null): string | null =>
  locationId ?? database.selectOne<{ id: string }>('SELECT id FROM locations WHERE is_default = 1 LIMIT 1')?.id ?? null;
