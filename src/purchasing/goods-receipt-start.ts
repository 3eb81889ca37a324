import { lookupPurchaseBarcode } from '../catalog/catalog-search.ts';
import { isStockedGood } from '../catalog/product-records.ts';
import { loadVariantSummary, lotTrackingAvailable } from '../catalog/variant-summary.ts';
import { loadVariantUnits } from '../catalog/variant-units.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { bpsToPercentText } from '../core/percent-text.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isModuleOn, requireBusinessProfile } from '../core/settings.ts';
import type { FormSupplier, GoodsReceiptForm } from './goods-receipt-form.ts';
import type { PurchasePayment } from './goods-receipt-input.ts';
import { type GoodsReceiptFormLine, selectedPurchaseUnit, withUsualCosts } from './goods-receipt-line.ts';
import { loadPaymentAccounts, type PaymentAccounts } from './payment-accounts.ts';
import { canRecordPurchasePayments } from './purchasing-access.ts';

export interface GoodsReceiptStart {
  /** As it stands before anybody types. */
  form: Omit<GoodsReceiptForm, 'id'>;
  accounts: PaymentAccounts['accounts'];
  mayPayPartNow: boolean;
}

/** Goods that somebody has already decided to buy, in base units. */
export interface WantedGoods {
  variantId: string;
  qtyMilli: number;
}

/** What the form for goods from a supplier starts with. Variants that have no stock are left out. */
export function startGoodsReceiptForm(
  context: RequestContext,
  supplierId: string | null,
  wanted: readonly WantedGoods[],
): GoodsReceiptStart {
  const supplier = findActiveSupplier(context.database, supplierId);
  const lines = wanted.flatMap(({ variantId, qtyMilli }) => {
    const line = newGoodsReceiptLine(context, variantId);
    return line ? [{ ...line, qtyMilli }] : [];
  });
  const variantIds = lines.map(({ variantId }) => variantId);
  const usualCosts = loadUsualCosts(context.database, supplier?.id ?? null, variantIds);
  const { accounts, accountId } = loadPaymentAccounts(context);
  return {
    form: {
      supplier,
      lines: withUsualCosts(lines, usualCosts),
      discount: '',
      extraCost: '',
      taxMode: 'NONE',
      taxRate: bpsToPercentText(usualTaxRateBps(context)),
      supplierInvoiceNo: '',
      note: '',
      paymentType: usualPaymentOf(context.database, supplier),
      accountId,
      dueDate: null,
      paysPartNow: false,
      paidNow: '',
    },
    accounts,
    mayPayPartNow: canRecordPurchasePayments(context),
  };
}

/** Suppliers charge tax also where the store itself doesn't. */
const usualTaxRateBps = (context: RequestContext): number => requireBusinessProfile(context).tax_rate_bps || 1100;

const findActiveSupplier = (database: AppDatabase, supplierId: string | null): FormSupplier | null =>
  database.selectOne(
    `SELECT id, code, name, payment_term_days AS paymentTermDays FROM suppliers
     WHERE id = ? AND active = 1 AND deleted_at IS NULL`,
    [supplierId],
  );

/** Who gives a term isn't paid when the goods come; but a debt needs the module in which it is paid. */
const usualPaymentOf = (database: AppDatabase, supplier: FormSupplier | null): PurchasePayment =>
  supplier && supplier.paymentTermDays > 0 && isModuleOn(database, 'finance') ? 'CREDIT' : 'CASH';

export interface ChosenSupplier {
  supplier: FormSupplier | null;
  usualPayment: PurchasePayment;
  /** What one base unit of each variant is likely to cost now. */
  usualCosts: Map<string, number>;
}

/** Another supplier has other prices, also for what is on the form already. */
export function chooseReceiptSupplier(
  { database }: RequestContext,
  supplierId: string,
  variantIds: readonly string[],
): ChosenSupplier {
  const supplier = findActiveSupplier(database, supplierId);
  return {
    supplier,
    usualPayment: usualPaymentOf(database, supplier),
    usualCosts: loadUsualCosts(database, supplierId, variantIds),
  };
}

/** Goods that were picked, as a line of the form; null when nobody counts their stock. */
export function pickReceiptGoods(
  context: RequestContext,
  supplierId: string | null,
  variantId: string,
  unitId: string | null,
): GoodsReceiptFormLine | null {
  const line = newGoodsReceiptLine(context, variantId, unitId);
  return line && (withUsualCosts([line], loadUsualCosts(context.database, supplierId, [variantId]))[0] ?? null);
}

/** Goods that were scanned, as a line of the form; null when no goods have the code. */
export function scanReceiptGoods(
  context: RequestContext,
  supplierId: string | null,
  code: string,
): GoodsReceiptFormLine | null {
  const found = lookupPurchaseBarcode(context, code);
  return found && pickReceiptGoods(context, supplierId, found.row.variantId, found.unit?.id ?? null);
}

function newGoodsReceiptLine(
  context: RequestContext,
  variantId: string,
  unitId: string | null = null,
): GoodsReceiptFormLine | null {
  const variant = loadVariantSummary(context.database, variantId);
  if (!variant || !isStockedGood(variant.itemType)) return null;
  const purchaseUnits = loadVariantUnits(context, variantId)
    .filter(({ forPurchase }) => forPurchase)
    .map(({ id, code, factorMilli }) => ({ id, code, factorMilli }));
  return {
    variantId,
    label: variant.label,
    trackLot: variant.trackLot && lotTrackingAvailable(context),
    lotNumber: '',
    lotExpiry: null,
    baseUnitCode: variant.unitCode,
    isUndivided: variant.isUndivided || undefined,
    purchaseUnits,
    unitId: selectedPurchaseUnit({ purchaseUnits, unitId })?.id ?? null,
    qtyMilli: 1000,
    damagedQtyMilli: 0,
    unitCost: 0,
    costSetByHand: false,
    usualCost: 0,
  };
}

/** What the supplier charged last for one base unit, or else the variant's cost price. */
function loadUsualCosts(
  database: AppDatabase,
  supplierId: string | null,
  variantIds: readonly string[],
): Map<string, number> {
  const rows = database.selectAll<{ variantId: string; cost: number }>(
    `SELECT v.id AS variantId, coalesce(nullif(s.last_price, 0), v.cost_price) AS cost
     FROM item_variants v LEFT JOIN supplier_products s ON s.variant_id = v.id AND s.supplier_id = ?
     WHERE v.id IN (SELECT value FROM json_each(?))`,
    [supplierId, JSON.stringify(variantIds)],
  );
  return new Map(rows.map(({ variantId, cost }) => [variantId, cost]));
}
