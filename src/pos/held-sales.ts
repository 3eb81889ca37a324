import * as v from 'valibot';
import { quoteCart } from '../catalog/pricing/quote-cart.ts';
import type { PostedSale } from '../catalog/pricing/sale-hooks.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, hasTable, insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError, validationError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import { filledText, orNull, readJson, readList } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import { type CartDocument, cartDocumentFromJson, cartDocumentToJson, documentQuoteLines } from './cart-document.ts';

/** The table also holds orders, which are of another kind. */
type HeldSale = Omit<Row<'held_sales'>, 'cart_json' | 'history_json'>;

export interface HeldSaleSummary extends HeldSale {
  customer_name: string | null;
  customer_phone: string | null;
  user_name: string | null;
  lineCount: number;
  /** The first four of those that the cart knows. */
  itemNames: string[];
}

interface RestoredHeldSale {
  heldSale: HeldSale;
  document: CartDocument;
}

const mostListed = 300;

/** How many carts wait to be taken up; null where carts can't be put aside. */
export function countHeldSales(context: RequestContext): number | null {
  const { database } = context;
  if (!hasTable(database, 'held_sales')) return null;
  const { count } = database.selectOne(
    `SELECT min(count(*), ${mostListed}) AS count FROM held_sales WHERE kind = 'HOLD' AND status = 'OPEN'`,
  ) as { count: number };
  return count;
}

/** As much of a stored cart as the list shows. */
const listedCart = v.object({ lines: v.array(orNull(v.object({ name: orNull(filledText) }))) });

/** The carts that wait, the newest first. */
export function listHeldSales(context: RequestContext, search = ''): HeldSaleSummary[] {
  const wanted = search.trim();
  const pattern = `%${wanted}%`;
  const rows = context.database.selectAll<
    Row<'held_sales'> & Pick<HeldSaleSummary, 'customer_name' | 'customer_phone' | 'user_name'>
  >(
    `SELECT h.*, c.name AS customer_name, c.phone AS customer_phone, u.name AS user_name
     FROM held_sales h LEFT JOIN customers c ON c.id = h.customer_id LEFT JOIN users u ON u.id = h.user_id
     WHERE h.kind = 'HOLD' AND h.status = 'OPEN'${wanted && ' AND (h.label LIKE ? OR h.number LIKE ? OR c.name LIKE ?)'}
     ORDER BY h.created_at DESC LIMIT ${mostListed}`,
    wanted ? [pattern, pattern, pattern] : [],
  );
  return rows.map(({ cart_json, history_json, ...row }) => {
    const lines = readJson(cart_json, listedCart)?.lines ?? [];
    const itemNames = lines.flatMap((line) => line?.name ?? []);
    return { ...row, lineCount: lines.length, itemNames: itemNames.slice(0, 4) };
  });
}

/** Puts a cart aside, in the place of the one that it was taken up from. Gives the id to find it by. */
export function holdSale(
  context: RequestContext,
  document: CartDocument,
  heldSaleId: string | null,
  label: string,
): string {
  validateHeldCart(document, label);
  return runInTransaction(context.database, () => saveHeldSale(context, document, heldSaleId, label));
}

function validateHeldCart({ lines, note }: CartDocument, label: string): void {
  if (label.trim().length > 80) throw validationError('label: Too big: expected string to have <=80 characters');
  if (lines.length === 0) throw validationError('cart.lines: Keranjang masih kosong');
  const empty = lines.findIndex(({ qtyMilli }) => qtyMilli < 1);
  if (empty >= 0) throw validationError(`cart.lines.${empty}.qtyMilli: Jumlah barang harus lebih dari 0`);
  if (note && note.length > 500) {
    throw validationError('cart.note: Too big: expected string to have <=500 characters');
  }
}

function saveHeldSale(
  context: RequestContext,
  document: CartDocument,
  heldSaleId: string | null,
  typedLabel: string,
): string {
  const { database, session } = context;
  const now = nowIso();
  const estimatedTotal = estimateCartTotal(context, document);
  const label = typedLabel.trim() || document.customerName || null;
  const cart = {
    label,
    customer_id: document.customerId,
    cart_json: cartDocumentToJson(document),
    estimated_total: estimatedTotal,
  };
  if (heldSaleId !== null) {
    const { kind, status } = getHeldSale(database, heldSaleId);
    if (kind !== 'HOLD' || status !== 'OPEN') throw invalidError('Transaksi tertahan tidak bisa diubah');
    updateWhere(database, 'held_sales', cart, 'id = ?', [heldSaleId]);
    return heldSaleId;
  }
  const id = uuidV7();
  insertRow(database, 'held_sales', {
    id,
    kind: 'HOLD',
    user_id: session.userId,
    status: 'OPEN',
    history_json: JSON.stringify([{ at: now, status: 'OPEN', userId: session.userId }]),
    created_at: now,
    updated_at: now,
    ...cart,
  });
  writeAuditLog(database, session.userId, 'CREATE', 'held_sales', {
    entityId: id,
    after: { kind: 'HOLD', label, estimatedTotal },
  });
  return id;
}

/** Only shown in the list, so that a cart without a price can be put aside too. */
function estimateCartTotal(context: RequestContext, document: CartDocument): number {
  const { customerId, cartDiscount, couponCode } = document;
  try {
    return quoteCart(context, { lines: documentQuoteLines(document), customerId, cartDiscount, couponCode }).grandTotal;
  } catch {
    return 0;
  }
}

/** Gives back what was put aside. It stays in the list until it is sold or deleted. */
export function restoreHeldSale(context: RequestContext, id: string): RestoredHeldSale {
  const { cart_json, history_json, ...heldSale } = getHeldSale(context.database, id);
  return { heldSale, document: cartDocumentFromJson(cart_json) };
}

export function deleteHeldSale(context: RequestContext, id: string): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const { kind, status, label, estimated_total: estimatedTotal } = getHeldSale(database, id);
    if (kind !== 'HOLD') throw invalidError('Pesanan tidak dihapus; batalkan pesanan');
    if (status !== 'OPEN') throw invalidError('Transaksi tertahan sudah selesai');
    database.execute('DELETE FROM held_sales WHERE id = ?', [id]);
    writeAuditLog(database, session.userId, 'DELETE', 'held_sales', {
      entityId: id,
      before: { label, estimatedTotal },
    });
  });
}

const getHeldSale = (database: AppDatabase, id: string): Row<'held_sales'> =>
  findRow(database, 'held_sales', id) ?? fail(notFoundError('Data'));

/** Ends a cart that was put aside, or an order, with the sale that paid it. */
export function completeHeldSale({ database, session }: RequestContext, heldSaleId: string, sale: PostedSale): void {
  const held = database.selectOne<Pick<Row<'held_sales'>, 'status' | 'history_json'>>(
    'SELECT status, history_json FROM held_sales WHERE id = ?',
    [heldSaleId],
  );
  if (!held) throw notFoundError('Transaksi tertahan / pesanan');
  if (held.status === 'COMPLETED' || held.status === 'CANCELLED') {
    throw invalidError('Pesanan sudah selesai atau dibatalkan');
  }
  const event = { at: sale.at, status: 'COMPLETED', userId: session.userId, note: `Dibayar: ${sale.number}` };
  const completed = {
    status: 'COMPLETED',
    sale_id: sale.id,
    history_json: JSON.stringify([...readList(held.history_json, v.unknown()), event]),
  };
  updateWhere(database, 'held_sales', completed, 'id = ?', [heldSaleId]);
}
