import * as v from 'valibot';
import type { ModifierChoice, PriceQuote, QuotedLine, QuoteRequest } from '../../catalog/pricing/quote.ts';
import type { PostedRefund, PostedSale, RefundedLine, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import { scaleMilli } from '../../catalog/quantities.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { AppError } from '../../core/errors.ts';
import { voidEntryId } from '../../core/ids.ts';
import { readJson } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { maySellBelowZero } from '../../core/settings.ts';
import { qtyMilliPlainText, recordStockMovement, type StockMovementRequest } from '../../inventory/ledger.ts';
import { findShortGoods, saleHasStockMovements } from '../sold-goods.ts';
import { raiseSaleLineCost } from './line-cost.ts';

/** An option that was chosen with a line may use up goods of its own. They leave the stock and come back with it. */
export const optionIngredientsHook: SaleHook = {
  validateSale: checkIngredientStock,
  afterLinePosted: takeIngredients,
  afterRefundLine: returnIngredients,
  afterSaleVoided: returnAllIngredients,
};

type ChosenOption = Pick<ModifierChoice, 'name' | 'componentVariantId' | 'componentQtyMilli'>;

interface IngredientDraw {
  optionName: string;
  variantId: string;
  qtyMilli: number;
}

/**
 * What the options of a line use up for a part of its quantity, which follows the part before it. Rounded over the
 * whole line, so that all parts together are exactly what was taken.
 */
function ingredientDraws(options: readonly ChosenOption[], qtyMilli: number, beforeMilli = 0): IngredientDraw[] {
  return options.flatMap(({ name, componentVariantId, componentQtyMilli }) => {
    const drawnMilli =
      scaleMilli(componentQtyMilli, beforeMilli + qtyMilli) - scaleMilli(componentQtyMilli, beforeMilli);
    return componentVariantId && drawnMilli > 0
      ? [{ optionName: name, variantId: componentVariantId, qtyMilli: drawnMilli }]
      : [];
  });
}

function checkIngredientStock(
  context: RequestContext,
  _request: QuoteRequest,
  { lines }: PriceQuote,
  locationId: string,
): void {
  const needed = lines.flatMap((line) => ingredientDraws(line.modifiers, line.qtyMilli));
  if (needed.length === 0 || maySellBelowZero(context)) return;
  const { database } = context;
  const missing = [...findShortGoods(database, needed, locationId)].map(
    ([variantId, onHandMilli]) => `${itemNameOf(database, variantId)} (sisa ${qtyMilliPlainText(onHandMilli)})`,
  );
  if (missing.length > 0) throw new AppError('INSUFFICIENT_STOCK', `Stok bahan tidak cukup: ${missing.join(', ')}`);
}

const itemNameOf = (database: AppDatabase, variantId: string): string =>
  database.selectOne<{ name: string }>(
    'SELECT i.name FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id = ?',
    [variantId],
  )?.name ?? variantId;

function takeIngredients(context: RequestContext, sale: PostedSale, line: QuotedLine, saleItemId: string): void {
  const { database, session } = context;
  let cost = 0;
  for (const { optionName, variantId, qtyMilli } of ingredientDraws(line.modifiers, line.qtyMilli)) {
    const { avgCost } = recordStockMovement(database, {
      variantId,
      locationId: sale.locationId,
      type: 'SALE',
      qtyMilli: -qtyMilli,
      refType: 'sale',
      refId: sale.id,
      reason: `Modifier: ${optionName} (${line.name})`,
      userId: session.userId,
      at: sale.at,
    });
    cost += scaleMilli(avgCost, qtyMilli);
  }
  raiseSaleLineCost(database, saleItemId, cost);
}

type GoodsReturn = Pick<StockMovementRequest, 'type' | 'refType' | 'refId' | 'locationId' | 'at'>;

function returnIngredients(
  context: RequestContext,
  { id, at, locationId }: PostedRefund,
  { item, qtyMilli, restock }: RefundedLine,
): void {
  if (!restock) return;
  const goodsReturn = { type: 'REFUND', refType: 'refund', refId: id, locationId, at } as const;
  moveBack(context, item, qtyMilli, goodsReturn);
}

function returnAllIngredients(
  context: RequestContext,
  sale: Row<'sales'>,
  items: readonly Row<'sale_items'>[],
  at: string,
): void {
  if (!saleHasStockMovements(context.database, sale.id)) return;
  const goodsReturn = { type: 'VOID', refType: 'sale_void', refId: sale.id, locationId: sale.location_id, at } as const;
  for (const item of items) moveBack(context, item, item.qty_milli, goodsReturn);
}

function moveBack(
  { database, session }: RequestContext,
  item: Row<'sale_items'>,
  returnedMilli: number,
  goodsReturn: GoodsReturn,
): void {
  const options = decodeLineModifiers(item.modifiers_json);
  const draws = ingredientDraws(options, returnedMilli, item.refunded_qty_milli);
  for (const [index, { optionName, variantId, qtyMilli }] of draws.entries()) {
    const entry = [item.id, 'option', index] as const;
    const id = goodsReturn.type === 'VOID' ? voidEntryId(...entry) : voidEntryId(String(goodsReturn.refId), ...entry);
    const reason = `Modifier: ${optionName}`;
    recordStockMovement(database, { id, ...goodsReturn, variantId, qtyMilli, reason, userId: session.userId });
  }
}

const storedOptions = v.array(
  v.object({
    name: v.nullish(v.string(), ''),
    componentVariantId: v.nullish(v.string(), ''),
    componentQtyMilli: v.nullish(v.number(), 0),
  }),
);

/** The options that a sold line keeps. A damaged list counts as empty: half of it would move the wrong stock. */
const decodeLineModifiers = (json: string | null): ChosenOption[] => readJson(json, storedOptions) ?? [];
