import { liveAllowedLocationIds } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { AppError } from '../core/errors.ts';
import { findLocation } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { getSale } from './stored-sale.ts';

/** A document without an outlet belongs to the main one. */
export function mayAccessOutlet({ database, session }: RequestContext, locationId: string | null): boolean {
  const allowed = liveAllowedLocationIds(database, session.userId);
  return allowed === null || allowed.includes(documentOutletId(database, locationId) ?? '');
}

/** For whoever opens or changes a document: those of other outlets are out of reach. */
export function requireOwnOutletDocument(context: RequestContext, locationId: string | null): void {
  if (mayAccessOutlet(context, locationId)) return;
  const { database } = context;
  const name = findLocation(database, documentOutletId(database, locationId))?.name ?? 'lain';
  throw new AppError('OTHER_OUTLET', `Dokumen ini milik outlet ${name} — di luar akses Anda`);
}

/** A sale for who may look at its paper. */
export function requireOwnOutletSale(context: RequestContext, saleId: string): Row<'sales'> {
  const sale = getSale(context.database, saleId);
  requireOwnOutletDocument(context, sale.location_id);
  return sale;
}

const documentOutletId = (database: AppDatabase, locationId: string | null): string | null =>
  locationId ?? database.selectOne<{ id: string }>('SELECT id FROM locations WHERE is_default = 1 LIMIT 1')?.id ?? null;
