import { sharedVariantId } from '../../../catalog/product-writes.ts';
import { writeAuditLog } from '../../../core/audit.ts';
import type { AppDatabase } from '../../../core/database/database.ts';
import { findRow, insertRow, updateWhere } from '../../../core/database/rows.ts';
import { runInTransaction } from '../../../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../../../core/errors.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import { nowIso } from '../../../core/time.ts';

export const laundryIcons: readonly string[] =
  'kiloan setrika express satuan jas dryclean bedcover karpet gorden sepatu tas boneka paket'.split(' ');

/** Work that a laundry does by weight or by piece. */
export interface LaundryService {
  name: string;
  unitCode: 'kg' | 'pcs';
  price: number;
  /** Null where nothing is done faster for more. */
  expressPrice: number | null;
  icon: string;
  /** The least that is charged; 0 for any quantity. */
  minQtyMilli: number;
  estimateHours: number | null;
}

export function checkLaundryService(service: LaundryService): void {
  const { name, price, expressPrice, icon, minQtyMilli, estimateHours } = service;
  if (name.trim() === '' || name.trim().length > 120) throw invalidError('Nama layanan wajib diisi');
  if (price < 0) throw invalidError('Harga tidak boleh negatif');
  if (expressPrice !== null && expressPrice < 0) throw invalidError('Harga express tidak boleh negatif');
  if (!laundryIcons.includes(icon)) throw invalidError('Ikon layanan tidak dikenal');
  if (minQtyMilli < 0 || minQtyMilli > 1_000_000) throw invalidError('Minimum tidak valid');
  if (estimateHours !== null && (estimateHours < 1 || estimateHours > 1440)) {
    throw invalidError('Estimasi selesai 1–1440 jam');
  }
}

/** Where a service is stored; a new one gets its id from its caller, as two phones may bring it. */
type Place = { newId: string } | { itemId: string; variantId: string };

export function saveLaundryService(
  { database, session }: RequestContext,
  place: Place,
  service: LaundryService,
  categoryId: string | null,
): void {
  checkLaundryService(service);
  const { price: sellPrice, expressPrice } = service;
  const name = service.name.trim();
  const audit = (
    action: 'CREATE' | 'UPDATE' | 'PRICE_CHANGE',
    entityId: string,
    before: object | null,
    after: object,
  ) => writeAuditLog(database, session.userId, action, 'items', { entityId, before, after });
  runInTransaction(database, () => {
    const columns = {
      name,
      item_type: 'SERVICE',
      unit_id: unitIdOf(database, service.unitCode),
      category_id: categoryId,
      icon: service.icon,
      min_qty_milli: service.minQtyMilli || null,
      estimate_hours: service.estimateHours,
      express_price: expressPrice,
    };
    if ('newId' in place) {
      const { newId: id } = place;
      const times = { created_at: nowIso(), updated_at: nowIso() };
      insertRow(database, 'items', { id, ...columns, ...times });
      insertRow(database, 'item_variants', {
        id: sharedVariantId(id, ''),
        item_id: id,
        sell_price: sellPrice,
        ...times,
      });
      audit('CREATE', id, null, { ...columns, sellPrice });
      return;
    }
    const { itemId, variantId } = place;
    const item = findRow(database, 'items', itemId);
    const variant = findRow(database, 'item_variants', variantId);
    if (item?.item_type !== 'SERVICE' || item.deleted_at !== null || !variant) throw notFoundError('Layanan');
    updateWhere(database, 'items', columns, 'id = ?', [itemId]);
    updateWhere(database, 'item_variants', { sell_price: sellPrice }, 'id = ?', [variantId]);
    audit('UPDATE', itemId, { name: item.name, archived: item.archived === 1 }, columns);
    if (sellPrice !== variant.sell_price || expressPrice !== item.express_price) {
      const before = { name: item.name, sellPrice: variant.sell_price, expressPrice: item.express_price };
      audit('PRICE_CHANGE', itemId, before, { name, sellPrice, expressPrice });
    }
  });
}

const unitIdOf = (database: AppDatabase, code: string): string =>
  database.selectOne<{ id: string }>('SELECT id FROM units WHERE code = ? AND deleted_at IS NULL', [code])?.id ??
  fail(notFoundError(`Satuan ${code}`));
