import * as v from 'valibot';
import { insertHiddenVariant } from '../../catalog/hidden-variant.ts';
import type { QuoteRequest, SaleLineInput } from '../../catalog/pricing/quote.ts';
import { quoteCart } from '../../catalog/pricing/quote-cart.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { findRow, hasRow } from '../../core/database/rows.ts';
import { fail, invalidError, notFoundError } from '../../core/errors.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { groupBy } from '../../core/group-by.ts';
import { readList } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { sumOf } from '../../core/sum-of.ts';
import { loadFoodSettings, saveServiceChargeVariant } from './food-settings.ts';
import { serviceChargeKey } from './table-round.ts';

type KitchenItem = Row<'fnb_order_items'>;
type GuestOrder = Row<'online_orders'>;

const all = (ids: Iterable<string>): string => JSON.stringify([...ids]);

/** The orders that guests have sent from their tables, and of which these kitchen items are a part. */
export const guestOrdersOf = (database: AppDatabase, itemIds: readonly string[]): GuestOrder[] =>
  database.selectAll(
    `SELECT * FROM online_orders WHERE channel = 'QR_TABLE' AND (
       id IN (SELECT order_id FROM online_order_items WHERE fnb_item_id IN (SELECT value FROM json_each(?1)))
       OR fnb_order_id IN (SELECT order_id FROM fnb_order_items WHERE id IN (SELECT value FROM json_each(?1))))
     ORDER BY rowid`,
    [all(itemIds)],
  );

/**
 * Which kitchen item belongs to what the guest has ordered. The kitchen may have split an item in two: the new one says
 * from which order it comes, or has the same note.
 */
export function guestItemLinks(database: AppDatabase, { id, number }: GuestOrder): Map<string, string> {
  const ordered = database.selectAll<{ id: string; kitchenId: string }>(
    `SELECT id, fnb_item_id AS kitchenId FROM online_order_items
     WHERE order_id = ? AND fnb_item_id IS NOT NULL ORDER BY id`,
    [id],
  );
  const links = new Map(ordered.map((item) => [item.kitchenId, item.id]));
  const known = database.selectAll<KitchenItem>(
    'SELECT * FROM fnb_order_items WHERE id IN (SELECT value FROM json_each(?))',
    [all(links.keys())],
  );
  const alike = groupBy(known, signatureOf);
  const others = database.selectAll<KitchenItem>(
    `SELECT * FROM fnb_order_items WHERE order_id IN (SELECT value FROM json_each(?))
       AND id NOT IN (SELECT fnb_item_id FROM online_order_items WHERE fnb_item_id IS NOT NULL)`,
    [all(known.map(({ order_id }) => order_id))],
  );
  for (const item of others) {
    const same = alike.get(signatureOf(item)) ?? [];
    const twin = same.find(({ note }) => note === item.note) ?? same[0];
    const isSplit =
      item.note?.split(' · ').some((part) => part.trim() === `QR ${number}`) ||
      known.some(({ note }) => note !== null && note === item.note);
    if (twin && isSplit) links.set(item.id, links.get(twin.id) as string);
  }
  return links;
}

const signatureOf = ({ variant_id, uom_id, modifiers_json }: KitchenItem): string =>
  [variant_id, uom_id ?? '', modifiers_json].join('|');

const optionShape = v.object({ optionId: v.string(), priceDelta: v.fallback(v.number(), 0) });

/** SQL for what the kitchen has of an order and nobody has paid. */
export const isUnpaidSql = "status <> 'VOID' AND sale_id IS NULL";

/** What is still to be paid of a table's order, as a cart with its service charge. */
export function openTableCart(context: RequestContext, orderId: string): QuoteRequest {
  const { database } = context;
  const order = findRow(database, 'fnb_orders', orderId) ?? fail(notFoundError('Pesanan'));
  const items = database.selectAll<KitchenItem>(
    `SELECT * FROM fnb_order_items WHERE order_id = ? AND ${isUnpaidSql} ORDER BY created_at, rowid`,
    [orderId],
  );
  if (items.length === 0) throw invalidError('Tidak ada item yang belum dibayar pada bill ini');
  const lines = items.map((item) => openLine(database, item));
  const { customer_id: customerId, service_charge_bps: bps } = order;
  const net = bps > 0 ? sumOf(quoteCart(context, { lines, customerId }).lines.map((line) => line.net)) : 0;
  const charge = roundHalfAwayFromZero((net * bps) / 10_000);
  if (charge <= 0) return { lines, customerId };
  const variantId = serviceChargeVariantId(database);
  return {
    lines: [...lines, { key: serviceChargeKey, variantId, qtyMilli: 1000, priceOverride: charge }],
    customerId,
    promotionExcludedKeys: new Set([serviceChargeKey]),
  };
}

/** An option that no longer exists still costs what it did. */
function openLine(database: AppDatabase, item: KitchenItem): SaleLineInput {
  const options = readList(item.modifiers_json, optionShape);
  const ids = options.map(({ optionId }) => optionId);
  const live = database.selectAll(
    'SELECT id FROM modifier_options WHERE deleted_at IS NULL AND id IN (SELECT value FROM json_each(?))',
    [all(ids)],
  );
  return {
    key: item.id,
    variantId: item.variant_id,
    qtyMilli: item.qty_milli,
    uomId: item.uom_id,
    note: item.note,
    ...(live.length === new Set(ids).size
      ? { modifierOptionIds: ids }
      : { presetModifierTotal: sumOf(options.map(({ priceDelta }) => priceDelta)) }),
  };
}

function serviceChargeVariantId(database: AppDatabase): string {
  const { serviceChargeVariantId: id } = loadFoodSettings(database);
  if (id && hasRow(database, 'item_variants', id)) return id;
  const made = insertHiddenVariant(database, {
    name: 'Biaya layanan (service charge)',
    sku: 'SYS-SERVICE-CHARGE',
  });
  saveServiceChargeVariant(database, made);
  return made;
}
