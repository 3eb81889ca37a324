import { memberIdOf } from '../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { dataIncomplete } from '../../core/database/storage-errors.ts';
import { invalidError } from '../../core/errors.ts';
import { currentLocationId } from '../../core/location.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { requireBusinessProfile } from '../../core/settings.ts';
import { daysAfter } from '../../core/time.ts';
import { isUndividedSql } from '../../inventory/whole-units.ts';
import { type VariantNames, variantDisplayName, variantNameColumns } from '../variant-rows.ts';
import { loadUnitsOfVariants } from '../variant-units.ts';
import { carePriceKey, type ListedVariant, type PriceList, type PriceTier } from './line-price.ts';
import { priceCart } from './price-cart.ts';
import { type PromotionRule, promotionFromRow, runsAtOutlet } from './promotions.ts';
import type { ModifierChoice, PriceQuote, QuoteRequest, SaleLineInput } from './quote.ts';
import { type HookQuoteExtras, saleHooks } from './sale-hooks.ts';

/** Prices a cart as it would be sold at the given time. Nothing is written. */
export function quoteCart(context: RequestContext, cart: QuoteRequest, at = new Date()): PriceQuote {
  const { database } = context;
  // Neither group nor tier nor points make anything cheaper for those who gave no name.
  const request = { ...cart, customerId: memberIdOf(cart.customerId) };
  const profile = requireBusinessProfile(context);
  if (request.lines.some(({ qtyMilli }) => qtyMilli < 1)) throw invalidError('Jumlah barang harus lebih dari 0');
  const locationId = currentLocationId(database);
  const hooks = saleHooks();
  const extras = hooks.map((hook): HookQuoteExtras => hook.quoteExtras?.(context, request, at) ?? {});
  return priceCart(request, {
    at,
    prices: loadPriceList(database, request, locationId),
    promotions: [...activePromotions(database, locationId, at), ...extras.flatMap(({ promotions = [] }) => promotions)],
    hookPrices: new Map(extras.flatMap(({ priceOverrides = [] }) => [...priceOverrides])),
    hookLabels: new Map(extras.flatMap(({ labels = [] }) => [...labels])),
    hookDiscounts: hooks.map((hook) => (lines) => hook.quoteDiscount?.(context, request, at, lines) ?? null),
    roundingUnit: profile.rounding_unit,
    taxRateBps: profile.tax_rate_bps,
    taxInclusive: profile.tax_inclusive === 1,
  });
}

function loadPriceList(
  database: AppDatabase,
  { lines, customerId = null, agreedBefore = false }: QuoteRequest,
  locationId: string,
): PriceList {
  const variantIds = lines.map(({ variantId }) => variantId);
  const unitOwners = lines.filter(({ uomId }) => uomId).map(({ variantId }) => variantId);
  const variants = listedVariants(database, variantIds, locationId, agreedBefore);
  // What was agreed on stays in the catalogue, also when it was deleted: another phone is still sending it.
  if (agreedBefore && variantIds.some((id) => !variants.has(id))) throw dataIncomplete;
  return {
    variants,
    tiers: priceTiers(database, variantIds, customerId),
    units: unitOwners.length > 0 ? loadUnitsOfVariants(database, unitOwners) : new Map(),
    modifiers: modifierChoices(
      database,
      lines.flatMap(({ modifierOptionIds = [] }) => modifierOptionIds),
    ),
    carePrices: careLevelPrices(database, lines),
  };
}

function listedVariants(
  database: AppDatabase,
  variantIds: readonly string[],
  locationId: string,
  alsoDeleted: boolean,
): Map<string, ListedVariant> {
  const rows = database.selectAll<Omit<ListedVariant, 'name'> & VariantNames>(
    `SELECT v.id, i.item_type AS itemType, ${variantNameColumns},
       i.category_id AS categoryId, i.taxable AS isTaxable, v.sku, u.code AS unitCode,
       NOT ${isUndividedSql} AS isDivisible,
       coalesce(p.price, v.sell_price) AS price, coalesce(l.avg_cost, v.cost_price) AS unitCost
     FROM item_variants v
       JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
       LEFT JOIN location_prices p ON p.variant_id = v.id AND p.location_id = ?1 AND p.deleted_at IS NULL
       LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?1
     WHERE v.id IN (SELECT value FROM json_each(?2)) AND (?3 OR v.deleted_at IS NULL)`,
    [locationId, JSON.stringify(variantIds), alsoDeleted],
  );
  return new Map(rows.map((row) => [row.id, { ...row, name: variantDisplayName(row) }]));
}

/** The tiers for everybody and for the customer's group. */
const priceTiers = (database: AppDatabase, variantIds: readonly string[], customerId: string | null): PriceTier[] =>
  database.selectAll(
    `SELECT variant_id AS variantId, min_qty_milli AS minQtyMilli, price FROM price_tiers
     WHERE variant_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL
       AND coalesce(customer_group, '') IN ('', (SELECT customer_group FROM customers WHERE id = ?))`,
    [JSON.stringify(variantIds), customerId],
  );

function modifierChoices(database: AppDatabase, optionIds: readonly string[]): Map<string, ModifierChoice> {
  if (optionIds.length === 0 || !hasTable(database, 'modifier_options')) return new Map();
  const choices = database.selectAll<ModifierChoice>(
    `SELECT o.id AS optionId, g.name AS groupName, o.name, o.price_delta AS priceDelta,
       o.component_variant_id AS componentVariantId, o.component_qty_milli AS componentQtyMilli
     FROM modifier_options o JOIN modifier_groups g ON g.id = o.group_id
     WHERE o.id IN (SELECT value FROM json_each(?)) AND o.deleted_at IS NULL`,
    [JSON.stringify(optionIds)],
  );
  return new Map(choices.map((choice) => [choice.optionId, choice]));
}

/** What a service costs at the level of the person who does it. Only some builds know levels. */
function careLevelPrices(database: AppDatabase, lines: readonly SaleLineInput[]): Map<string, number> {
  const staffed = lines.filter(({ staffUserId }) => staffUserId);
  if (staffed.length === 0 || !hasTable(database, 'care_level_prices')) return new Map();
  const rows = database.selectAll<{ variantId: string; staffUserId: string; price: number }>(
    `SELECT p.variant_id AS variantId, s.user_id AS staffUserId, p.price
     FROM care_staff s JOIN care_level_prices p ON p.level = s.level
     WHERE s.user_id IN (SELECT value FROM json_each(?)) AND p.variant_id IN (SELECT value FROM json_each(?))
       AND s.deleted_at IS NULL AND p.deleted_at IS NULL
     ORDER BY p.rowid DESC`,
    [
      JSON.stringify(staffed.map(({ staffUserId }) => staffUserId)),
      JSON.stringify(staffed.map(({ variantId }) => variantId)),
    ],
  );
  // Of several prices for one level the oldest counts: it comes last and stays.
  return new Map(rows.map(({ variantId, staffUserId, price }) => [carePriceKey(variantId, staffUserId), price]));
}

/** Leaves out what ended long ago, since promotions pile up; the exact end is for `promotionEligible` to judge. */
function activePromotions(database: AppDatabase, locationId: string, at: Date): PromotionRule[] {
  return database
    .selectAll<Row<'promotions'>>(
      'SELECT * FROM promotions WHERE active = 1 AND deleted_at IS NULL AND (ends_at IS NULL OR ends_at >= ?) ORDER BY rowid',
      [daysAfter(at, -1)],
    )
    .filter((row) => runsAtOutlet(row.location_ids_json, locationId))
    .map(promotionFromRow);
}
