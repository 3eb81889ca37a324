import { findItem } from '../catalog/product-records.ts';
import { writeAuditLog } from '../core/audit.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { WarrantyTerm } from './warranty-term.ts';

/** Goods or work with their own warranty. */
export interface ItemWarranty extends WarrantyTerm {
  id: string;
  name: string;
  isService: boolean;
}

const columns = "id, name, item_type = 'SERVICE' AS isService, warranty_days AS days, warranty_km AS km";

export const loadItemWarranty = ({ database }: RequestContext, itemId: string): ItemWarranty =>
  database.selectOne<ItemWarranty>(`SELECT ${columns} FROM items WHERE id = ?`, [itemId]) ??
  fail(notFoundError('Jasa / part'));

export const loadPartWarranties = (
  { database }: RequestContext,
  { search, limit }: { search: string; limit: number },
): ItemWarranty[] =>
  database.selectAll(
    `SELECT ${columns} FROM items WHERE item_type IN ('STOCKED_GOOD', 'NON_STOCKED') AND deleted_at IS NULL AND archived = 0
       AND name LIKE ? ORDER BY name COLLATE NOCASE, id LIMIT ?`,
    [`%${search.trim()}%`, limit],
  );

export function setItemWarranty({ database, session }: RequestContext, itemId: string, term: WarrantyTerm): void {
  const { days, km } = term;
  if (!isWithin(days, 3650)) throw invalidError('Garansi hari 0–3650', 'days');
  if (!isWithin(km, 100_000)) throw invalidError('Garansi KM 0–100.000', 'km');
  runInTransaction(database, () => {
    const item = findItem(database, itemId) ?? fail(notFoundError('Jasa / part'));
    updateWhere(database, 'items', { warranty_days: days, warranty_km: km }, 'id = ?', [itemId]);
    writeAuditLog(database, session.userId, 'UPDATE', 'items', {
      entityId: itemId,
      before: { warrantyDays: item.warranty_days, warrantyKm: item.warranty_km },
      after: { warrantyDays: days, warrantyKm: km },
    });
  });
}

const isWithin = (value: number | null, most: number): boolean =>
  value === null || (Number.isInteger(value) && value >= 0 && value <= most);
