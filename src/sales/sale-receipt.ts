/*
 * Turns a stored sale into the lines of its receipt, for a paper width given in columns.
 * buildSaleReceipt reads the sale once and makes one layout from that width; the helpers for head,
 * items, totals and payments all draw with it and return their own lines, which are joined with
 * dashes between them. Most amounts are printed as stored with the sale, its items and its
 * payments. The customer's balances are looked up for the moment of the sale and close the payment
 * block.
 */
import { paymentMethodLabel } from '../cash/payment-methods.ts';
import { businessInfoFor } from '../core/business-info.ts';
import { memberIdOf } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { groupThousands, roundHalfAwayFromZero } from '../core/formats.ts';
import { findLocation } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { requireBusinessProfile } from '../core/settings.ts';
import { loadSyncSettings, syncDeviceCode } from '../core/sync-settings.ts';
import { loyaltyPointsBalance } from '../customers/loyalty/loyalty-points.ts';
import { isLoyaltyEnabled, loadLoyaltySettings } from '../customers/loyalty/loyalty-settings.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import {
  emptyReceiptLine,
  formatNumericDateTime,
  type ReceiptLayout,
  type ReceiptLine,
  receiptLayout,
} from '../printing/receipt-lines.ts';
import { isTierDiscount, lineDiscountLabel, modifierNames, receiptQuantity, taxLineLabel } from './receipt-labels.ts';
import { getSale } from './stored-sale.ts';

/** What tells one print of a receipt from another. */
export interface ReceiptMarks {
  /** Says that the customer has had the original. */
  copy?: boolean;
  /** Names the device where several of them sell. */
  deviceLine?: boolean;
}

/** The customer's receipt of a sale, as printed, shared and shown. */
export function buildSaleReceipt(
  context: RequestContext,
  saleId: string,
  columns: number,
  { copy = false, deviceLine = false }: ReceiptMarks = {},
): ReceiptLine[] {
  const { database } = context;
  const profile = requireBusinessProfile(context);
  const sale = getSale(database, saleId);
  // Goes by the outlet of the sale, not by that of the device that prints, so a reprint elsewhere
  // keeps the same heading.
  const business = businessInfoFor(database, sale.location_id);
  const layout = receiptLayout(columns);
  const { dashes, centered, paragraph } = layout;

  // A missing phone is passed on as it is, so that "Telp." doesn't end up in front of nothing.
  const lines = [
    ...centered(business.name, true, true),
    ...centered(business.receiptHeader),
    ...centered(business.address),
    ...centered(business.phone && `Telp. ${business.phone}`),
  ];
  // Both marks can stand on one receipt: a copy of a voided sale shows first that it is a copy,
  // then that it was cancelled.
  if (copy) lines.push(...centered('*** SALINAN ***', true));
  if (sale.status === 'VOIDED') lines.push(...centered('*** DIBATALKAN ***', true));
  lines.push(dashes, ...headLines(database, sale, layout, deviceLine));
  lines.push(dashes, ...itemLines(database, saleId, layout));
  lines.push(dashes, ...totalLines(sale, profile.tax_label, layout));
  lines.push(dashes, ...paymentLines(database, sale, layout));
  // Needs both conditions, as a sale can be marked tax inclusive and still have no tax in it.
  if (sale.tax_total > 0 && sale.tax_inclusive === 1) lines.push(...centered('Harga sudah termasuk pajak'));
  if (sale.note) lines.push(dashes, ...paragraph(`Catatan: ${sale.note}`));
  if (business.receiptFooter) lines.push(emptyReceiptLine, ...centered(business.receiptFooter));
  return lines;
}

type Sale = Row<'sales'>;

/**
 * The cashier's row is always there, with "-" where no name is found. Device and customer rows are
 * left out when there is nothing to put in them.
 */
function headLines(database: AppDatabase, sale: Sale, { pair }: ReceiptLayout, deviceLine: boolean): ReceiptLine[] {
  const lines = [
    ...pair('No', sale.number),
    ...pair('Tanggal', formatNumericDateTime(sale.at)),
    ...pair('Kasir', nameOf(database, 'users', sale.user_id) ?? '-'),
  ];
  const device = deviceLine ? deviceReceiptLabel(database) : null;
  const customer = nameOf(database, 'customers', sale.customer_id);
  if (device) lines.push(...pair('Perangkat', device));
  if (customer) lines.push(...pair('Pelanggan', customer));
  return lines;
}

/**
 * The first amount of an item is rebuilt from what was stored after discounts. With a net of
 * 17,000, a cart share of 1,000 and a line discount of 2,000 it prints 20,000, and then -2,000 in
 * a row of its own. The cart share gets no row here, because it belongs to a discount on the whole
 * sale.
 */
function itemLines(database: AppDatabase, saleId: string, { paragraph, money }: ReceiptLayout): ReceiptLine[] {
  const items = loadSoldItems(database, saleId);
  const tierNames = loadTierNames(database, items);
  return items.flatMap((item) => {
    const options = modifierNames(item.modifiers_json);
    const beforeDiscounts = item.net + item.cart_discount_share + item.line_discount;
    const lines = paragraph(item.name_snapshot);
    if (options.length > 0) lines.push(...paragraph(`+ ${options.join(', ')}`));
    lines.push(...money(`  ${soldQuantity(item)} x ${groupThousands(item.unit_price)}`, beforeDiscounts));
    // Discounts are stored as positive amounts, hence the minus sign when they are printed.
    if (item.line_discount > 0) {
      const label = lineDiscountLabel(item.promotion_id, tierNames);
      lines.push(...money(`  ${label}`, -item.line_discount));
    }
    if (item.note) lines.push(...paragraph(`* ${item.note}`));
    return lines;
  });
}

/**
 * Subtotal and TOTAL are printed even when they are 0; the rows between them appear only when they
 * have something to say.
 */
function totalLines(sale: Sale, taxName: string, { pair, money }: ReceiptLayout): ReceiptLine[] {
  const lines = [...money('Subtotal', sale.subtotal)];
  if (sale.discount_total > 0) lines.push(...money('Total diskon', -sale.discount_total));
  if (sale.coupon_code) lines.push(...pair('Kupon/voucher', sale.coupon_code));
  if (sale.tax_total > 0) {
    // Earlier versions didn't keep the rate, and it may be another one by now.
    const label = taxLineLabel(sale.tax_rate_bps ?? 0, sale.tax_inclusive === 1, taxName);
    lines.push(...money(label, sale.tax_total));
  }
  // Compared with 0 instead of tested for being above it, because rounding can lower the total as
  // well as raise it.
  if (sale.rounding_adjustment !== 0) lines.push(...money('Pembulatan', sale.rounding_adjustment));
  return [...lines, ...money('TOTAL', sale.grand_total, { bold: true, big: true })];
}

/**
 * The order tells the story of the money: what was paid at the till, the change, what was paid off
 * the debt later, what is still open, and what went back.
 */
function paymentLines(database: AppDatabase, sale: Sale, layout: ReceiptLayout): ReceiptLine[] {
  const { dashes, money } = layout;
  // Payments of the same moment are ordered by rowid, so that each print lists them alike.
  const payments = database.selectAll<Pick<Row<'payments'>, 'method' | 'amount'>>(
    'SELECT method, amount FROM payments WHERE sale_id = ? ORDER BY at, rowid',
    [sale.id],
  );
  const lines = payments.flatMap(({ method, amount }) => money(paymentMethodLabel(method), amount));
  if (sale.change_amount > 0) lines.push(...money('Kembali', sale.change_amount));
  const paidLater = paidOfDebt(database, sale.id);
  if (paidLater > 0) lines.push(...money('Dibayar kemudian', paidLater));
  if (sale.due_amount > 0) lines.push(...money('Sisa tagihan', sale.due_amount, { bold: true }));
  if (sale.refunded_total > 0) lines.push(...money('Diretur/refund', -sale.refunded_total));

  // Passed on so that a balance that this sale used up is still printed, as 0.
  const paidByCredit = payments.some(({ method }) => method === 'STORE_CREDIT');
  const balances = balancesAfterSale(database, sale, paidByCredit, layout);
  // The dashes come only with balances, or the receipt would have a divider with nothing under it.
  return balances.length > 0 ? [...lines, dashes, ...balances] : lines;
}

/**
 * A sale without a receivable has no row here and counts as 0, which leaves out the "Dibayar
 * kemudian" row.
 */
const paidOfDebt = (database: AppDatabase, saleId: string): number =>
  database.selectOne<{ paid: number }>('SELECT paid_amount AS paid FROM receivables WHERE sale_id = ?', [saleId])
    ?.paid ?? 0;

/**
 * A null id matches no row, since nothing equals NULL in SQL. An empty name becomes null too, so
 * that the callers' fallbacks work for it. The table name is part of the SQL text because it can't
 * be a bound parameter; its type admits just these two tables.
 */
const nameOf = (database: AppDatabase, table: 'users' | 'customers', id: string | null): string | null =>
  database.selectOne<{ name: string }>(`SELECT name FROM ${table} WHERE id = ?`, [id])?.name || null;

/** "H2 · Cabang Timur"; null on a device that sells alone. */
function deviceReceiptLabel(database: AppDatabase): string | null {
  // Without a code there is no label, even if the outlet is known. A code without a known outlet
  // stands alone.
  const code = syncDeviceCode(database);
  const outlet = findLocation(database, loadSyncSettings(database).locationId)?.name;
  return code && outlet ? `${code} · ${outlet}` : code;
}

/**
 * Quantities are in thousandths. For an item sold in another unit, uom_factor_milli says how much
 * of the base unit one of them holds: a qty_milli of 24,000 with a factor of 12,000 gives 24,000 *
 * 1000 / 12,000 = 2,000, so 2 of uom_code. Otherwise the quantity is shown in `unit`.
 */
type SoldItem = Pick<
  Row<'sale_items'>,
  | 'name_snapshot'
  | 'modifiers_json'
  | 'qty_milli'
  | 'uom_code'
  | 'uom_factor_milli'
  | 'unit_price'
  | 'net'
  | 'cart_discount_share'
  | 'line_discount'
  | 'promotion_id'
  | 'note'
> & { unit: string | null };

/**
 * The left joins keep a sold line on the receipt even when its variant, item or unit is no longer
 * found; `unit` is null then. Name and price come from the sale line itself, so later changes to
 * the catalog don't alter them.
 */
const loadSoldItems = (database: AppDatabase, saleId: string): SoldItem[] =>
  database.selectAll(
    `SELECT si.name_snapshot, si.modifiers_json, si.qty_milli, si.uom_code, si.uom_factor_milli, si.unit_price, si.net,
       si.cart_discount_share, si.line_discount, si.promotion_id, si.note, u.code AS unit
     FROM sale_items si LEFT JOIN item_variants v ON v.id = si.variant_id LEFT JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
     WHERE si.sale_id = ? ORDER BY si.rowid`,
    [saleId],
  );

/** In the unit in which it was sold. */
const soldQuantity = ({ qty_milli, uom_code, uom_factor_milli, unit }: SoldItem): string =>
  uom_code && uom_factor_milli
    ? receiptQuantity(roundHalfAwayFromZero((qty_milli * 1000) / uom_factor_milli), uom_code)
    : receiptQuantity(qty_milli, unit);

/**
 * Maps tier codes to names for the discount labels. The settings are read only when at least one
 * item has a tier discount.
 */
function loadTierNames(database: AppDatabase, items: readonly SoldItem[]): ReadonlyMap<string, string> {
  if (!items.some(({ promotion_id }) => isTierDiscount(promotion_id))) return new Map();
  return new Map(loadLoyaltySettings(database).tiers.map(({ code, name }) => [code, name]));
}

/** What the customer had right after the sale, however old the sale is by now. */
function balancesAfterSale(
  database: AppDatabase,
  { customer_id, at }: Sale,
  paidByCredit: boolean,
  { pair, money }: ReceiptLayout,
): ReceiptLine[] {
  // What lies in the balance of those who gave no name are the deposits of others.
  const customerId = memberIdOf(customer_id);
  // Without a member there are no balances, and paymentLines leaves out their dashes too.
  if (customerId === null) return [];
  const credit = customerCreditBalance(database, customerId, at);
  // Null means that loyalty is off and hides the row, while a member with 0 points still gets one.
  const points = isLoyaltyEnabled(database) ? loyaltyPointsBalance(database, customerId, at) : null;
  return [
    ...(credit !== 0 || paidByCredit ? money('Sisa saldo', credit) : []),
    ...(points === null ? [] : pair('Poin', groupThousands(points))),
  ];
}
