import * as v from 'valibot';
import type { PriceQuote, QuoteRequest } from '../../catalog/pricing/quote.ts';
import { quoteCart } from '../../catalog/pricing/quote-cart.ts';
import type { PostedSale, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable, updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { readJson, readList } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { type BillRound, type StoredBill, tableBill, tableBillShape, withoutVoidedReceipt } from './table-bill.ts';
import { guestItemLinks, guestOrdersOf, isUnpaidSql, openTableCart } from './table-orders.ts';
import { billRound } from './table-round.ts';

/** Guests who order by the code on their table see on their phones what was paid, and what is still open. */
export const qrTableBillsHook: SaleHook = {
  afterSalePosted: addReceipt,
  afterSaleVoided({ database }, sale, _items, at) {
    if (!hasTable(database, 'online_orders')) return;
    const orders = database.selectAll<Pick<Row<'online_orders'>, 'id' | 'status' | 'bill_json' | 'history_json'>>(
      "SELECT id, status, bill_json, history_json FROM online_orders WHERE channel = 'QR_TABLE' AND bill_json LIKE ?",
      [`%"saleId":"${sale.id}"%`],
    );
    for (const order of orders) {
      const stored = readJson(order.bill_json, tableBillShape);
      const bill = stored && withoutVoidedReceipt(stored, sale.id, at);
      if (!bill) continue;
      const note = `Struk ${sale.number} dibatalkan kasir`;
      const history = [...readList(order.history_json, v.unknown()), { at, status: order.status, by: null, note }];
      const change = {
        bill_json: JSON.stringify(tableBill(bill, at)),
        history_json: JSON.stringify(history),
      };
      updateWhere(database, 'online_orders', change, 'id = ?', [order.id]);
    }
  },
};

/** Each sale that pays something of a guest's order is one more receipt on its bill. */
function addReceipt(context: RequestContext, sale: PostedSale, cart: QuoteRequest, quote: PriceQuote): void {
  const { database } = context;
  if (!hasTable(database, 'online_orders')) return;
  const keys = cart.lines.map(({ key }) => key);
  for (const order of guestOrdersOf(database, keys)) {
    const links = guestItemLinks(database, order);
    const paid = billRound(cart, quote, links, true);
    if (!paid) continue;
    const stored = billOf(database, order, sale.at);
    const receipt = {
      ...paid,
      saleId: sale.id,
      number: sale.number,
      receiptTotal: quote.grandTotal,
      couponCode: cart.couponCode ?? null,
      lineIds: paid.lines.map(({ id }) => id),
    };
    const unpaid = new Map([...links].filter(([key]) => !keys.includes(key)));
    const open = openRound(context, order, stored, unpaid);
    const bill = tableBill({ ...stored, receipts: [...stored.receipts, receipt], open }, sale.at);
    const change = { bill_json: JSON.stringify(bill) };
    updateWhere(database, 'online_orders', change, 'id = ?', [order.id]);
  }
}

/** As it is stored, without payments that were voided on other devices. */
function billOf(database: AppDatabase, { bill_json }: Row<'online_orders'>, at: string): StoredBill {
  const bill = readJson(bill_json, tableBillShape) ?? { receipts: [], open: null, voidedReceipts: [] };
  const voided = database.selectAll<{ id: string }>(
    "SELECT id FROM sales WHERE status = 'VOIDED' AND id IN (SELECT value FROM json_each(?))",
    [JSON.stringify(bill.receipts.map(({ saleId }) => saleId))],
  );
  return voided.reduce((left, { id }) => withoutVoidedReceipt(left, id, at) ?? left, bill);
}

/** What can't be priced any more must not keep the others from paying: the bill then shows what it did before. */
function openRound(
  context: RequestContext,
  { fnb_order_id: orderId }: Row<'online_orders'>,
  { open }: StoredBill,
  unpaid: ReadonlyMap<string, string>,
): BillRound | null {
  const { database } = context;
  const isOpen = database.selectOne(
    `SELECT 1 FROM fnb_order_items WHERE id IN (SELECT value FROM json_each(?)) AND ${isUnpaidSql}`,
    [JSON.stringify([...unpaid.keys()])],
  );
  if (orderId === null || !isOpen) return null;
  try {
    return runInTransaction(database, () => {
      const cart = openTableCart(context, orderId);
      return billRound(cart, quoteCart(context, cart), unpaid, false);
    });
  } catch {
    const left = new Set(unpaid.values());
    return open && { ...open, lines: open.lines.filter(({ id }) => left.has(id)) };
  }
}
