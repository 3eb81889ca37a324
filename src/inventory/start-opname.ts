import { writeAuditLog } from '../core/audit.ts';
import { insertRow } from '../core/database/rows.ts';
import type { SqlPart } from '../core/database/sql-part.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';

/** What shall be counted: all goods, those of a category, or some that were picked. */
export interface OpnameStart {
  scope: 'ALL' | 'CATEGORY' | 'SELECTED';
  categoryId: string | null;
  variantIds: readonly string[];
  note: string;
}

/** Begins a stock count at this outlet, and remembers how much of everything there should be. */
export function createStockOpname(context: RequestContext, start: OpnameStart): { id: string; number: string } {
  const { database, session } = context;
  const scope = scopeFilter(start);
  const note = trimOrNull(start.note);
  if (note && note.length > 300) throw invalidError('Catatan terlalu panjang', 'note');

  return runInTransaction(database, () => {
    const locationId = currentLocationId(database);
    const goods = database.selectAll<{ variantId: string; onHandMilli: number }>(
      `SELECT v.id AS variantId, coalesce(l.on_hand_milli, 0) AS onHandMilli
       FROM item_variants v JOIN items i ON i.id = v.item_id
         LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?
       WHERE i.item_type = 'STOCKED_GOOD' AND i.archived = 0 AND v.archived = 0
         AND i.deleted_at IS NULL AND v.deleted_at IS NULL AND ${scope.sql}
       ORDER BY i.name, v.name`,
      [locationId, ...scope.params],
    );
    if (goods.length === 0) throw invalidError('Tidak ada barang untuk di-opname');

    const id = uuidV7();
    const now = nowIso();
    const number = nextDocumentNumber(database, 'OPN');
    insertRow(database, 'stock_opnames', {
      id,
      number,
      location_id: locationId,
      note,
      user_id: session.userId,
      created_at: now,
      updated_at: now,
    });
    for (const { variantId, onHandMilli } of goods) {
      insertRow(database, 'stock_opname_items', {
        id: uuidV7(),
        opname_id: id,
        variant_id: variantId,
        system_qty_milli: onHandMilli,
        updated_at: now,
      });
    }
    writeAuditLog(database, session.userId, 'CREATE', 'stock_opnames', {
      entityId: id,
      after: { number, scope: start.scope, items: goods.length },
    });
    return { id, number };
  });
}

function scopeFilter({ scope, categoryId, variantIds }: OpnameStart): SqlPart {
  switch (scope) {
    case 'ALL':
      return { sql: '1', params: [] };
    case 'CATEGORY':
      if (!categoryId) throw invalidError('Pilih kategori', 'categoryId');
      return { sql: 'i.category_id = ?', params: [categoryId] };
    case 'SELECTED':
      if (variantIds.length === 0) throw invalidError('Pilih minimal satu barang', 'variantIds');
      return { sql: 'v.id IN (SELECT value FROM json_each(?))', params: [JSON.stringify(variantIds)] };
    default:
      throw invalidError('Cakupan opname tidak valid');
  }
}
