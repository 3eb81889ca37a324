import type { AppDatabase } from '../core/database/database.ts';
import { bpsToPercentText } from '../core/percent-text.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { type GoodsReceiptFormLine, type PurchaseUnitEntry, selectedPurchaseUnit } from './goods-receipt-line.ts';
import { isStockedGood } from './product-records.ts';
import { scaleMilli } from './quantities.ts';
import { loadVariantSummary, lotTrackingAvailable } from './variant-summary.ts';
import { loadVariantUnits } from './variant-units.ts';

export interface GoodsReceiptForm {
  taxRateText: string;
  supplierId: string | null;
  supplier: Row<'suppliers'> | null;
  accounts: CashAccountOption[];
  /** From where cash purchases and part payments are paid unless somebody chooses otherwise. */
  accountId: string | null;
  lines: GoodsReceiptFormLine[];
}

export interface CashAccountOption {
  id: string;
  name: string;
  type: string;
  isDefault: boolean;
}

/** What the form for goods from a supplier starts with. Variants that have no stock are left out. */
export function startGoodsReceiptForm(
  context: RequestContext,
  supplierId: string | null,
  prefilled: readonly { variantId: string; qtyMilli: number }[],
): GoodsReceiptForm {
  const found = loadFormSupplier(context, supplierId);
  const isInactive = found !== null && found.active !== 1;
  const chosenId = isInactive ? null : supplierId;
  const accounts = loadCashAccountOptions(context);
  const lines = prefilled.flatMap(({ variantId, qtyMilli }) => {
    const line = newGoodsReceiptLine(context, variantId);
    return line ? [{ ...line, qtyMilli }] : [];
  });
  return {
    taxRateText: bpsToPercentText(usualTaxRateBps(context.database)),
    supplierId: chosenId,
    supplier: isInactive ? null : found,
    accounts,
    accountId: defaultCashAccountId(accounts),
    lines: fillUnitCosts(context, chosenId, lines),
  };
}

/** Suppliers charge tax also where the store itself doesn't. */
function usualTaxRateBps(database: AppDatabase): number {
  const profile = database.selectOne<{ tax_rate_bps: number }>(
    'SELECT tax_rate_bps FROM business_profile ORDER BY created_at LIMIT 1',
  );
  return profile && profile.tax_rate_bps > 0 ? profile.tax_rate_bps : 1100;
}

export const loadFormSupplier = ({ database }: RequestContext, supplierId: string | null): Row<'suppliers'> | null =>
  database.selectOne('SELECT * FROM suppliers WHERE id = ? AND deleted_at IS NULL', [supplierId]);

function loadCashAccountOptions(context: RequestContext): CashAccountOption[] {
  const rows = context.database.selectAll<Pick<Row<'cash_accounts'>, 'id' | 'name' | 'type' | 'is_default'>>(
    'SELECT id, name, type, is_default FROM cash_accounts WHERE active = 1 AND deleted_at IS NULL ORDER BY name',
  );
  return rows.map(({ is_default, ...account }) => ({ ...account, isDefault: is_default === 1 }));
}

const defaultCashAccountId = (accounts: readonly CashAccountOption[]): string | null =>
  (accounts.find(({ isDefault }) => isDefault) ?? accounts.find(({ type }) => type === 'CASH_DRAWER') ?? accounts[0])
    ?.id ?? null;

/** A line for one unit of a variant, or null when nobody counts its stock. */
export function newGoodsReceiptLine(
  context: RequestContext,
  variantId: string,
  unitId: string | null = null,
): GoodsReceiptFormLine | null {
  const variant = loadVariantSummary(context.database, variantId);
  if (!variant || !isStockedGood(variant.itemType)) return null;
  const purchaseUnits = loadPurchaseUnits(context, variantId);
  return {
    variantId,
    label: variant.label,
    trackLot: variant.trackLot && lotTrackingAvailable(context),
    lotNumber: '',
    lotExpiry: null,
    baseUnitCode: variant.unitCode,
    purchaseUnits,
    unitId: selectedPurchaseUnit({ purchaseUnits, unitId })?.id ?? null,
    qtyMilli: 1000,
    damagedQtyMilli: 0,
    unitCost: 0,
    costSetByHand: false,
  };
}

function loadPurchaseUnits(context: RequestContext, variantId: string): PurchaseUnitEntry[] {
  return loadVariantUnits(context, variantId)
    .filter(({ forPurchase }) => forPurchase)
    .map(({ id, code, factorMilli }) => ({ id, code, factorMilli }));
}

/** The lines with the cost that this supplier is likely to charge; what was typed by hand stays. */
export function fillUnitCosts(
  context: RequestContext,
  supplierId: string | null,
  lines: readonly GoodsReceiptFormLine[],
): GoodsReceiptFormLine[] {
  const open = lines.filter(({ costSetByHand }) => !costSetByHand);
  if (open.length === 0) return [...lines];
  const variantIds = open.map(({ variantId }) => variantId);
  const prices = loadSupplierPrices(context, supplierId, variantIds);
  return lines.map((line) => {
    if (line.costSetByHand) return line;
    const factorMilli = selectedPurchaseUnit(line)?.factorMilli ?? 1000;
    return { ...line, unitCost: scaleMilli(prices.get(line.variantId)?.price ?? 0, factorMilli) };
  });
}

export interface SupplierPrice {
  supplierSku: string | null;
  /** For one base unit. */
  price: number;
}

/** What the supplier charged last, or else the variant's cost price. */
export function loadSupplierPrices(
  context: RequestContext,
  supplierId: string | null,
  variantIds: readonly string[],
): Map<string, SupplierPrice> {
  const rows = context.database.selectAll<SupplierPrice & { variantId: string }>(
    `SELECT v.id AS variantId, s.supplier_sku AS supplierSku, coalesce(nullif(s.last_price, 0), v.cost_price) AS price
     FROM item_variants v LEFT JOIN supplier_products s ON s.variant_id = v.id AND s.supplier_id = ?
     WHERE v.id IN (SELECT value FROM json_each(?))`,
    [supplierId, JSON.stringify(variantIds)],
  );
  return new Map(rows.map(({ variantId, ...price }) => [variantId, price]));
}
