import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { saleHooks } from '../catalog/pricing/sale-hooks.ts';
import { voidEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { saleHasStockMovements } from '../pos/sold-goods.ts';
import { returnGoods } from './returned-goods.ts';

/**
 * Takes back all that a voided sale has moved, as far as this device knows of it. What has been taken back before stays
 * as it is, so this can come again when the rest of the sale arrives.
 */
export function giveBackSale(context: RequestContext, sale: Row<'sales'>, at: string): void {
  const { database } = context;
  const { id: saleId, location_id: locationId, void_reason: reason } = sale;
  const items = database.selectAll<Row<'sale_items'>>('SELECT * FROM sale_items WHERE sale_id = ? ORDER BY rowid', [
    saleId,
  ]);
  if (saleHasStockMovements(database, saleId)) {
    const goodsReturn = { locationId, refType: 'sale_void', refId: saleId, reason, at } as const;
    for (const item of items) returnGoods(context, item, item.qty_milli, { type: 'VOID', ...goodsReturn });
  }
  returnStoreCredit(context, sale, at);
  returnMoney(context, sale, at);
  for (const hook of saleHooks()) hook.afterSaleVoided?.(context, sale, items, at);
}

function returnStoreCredit(context: RequestContext, { id, number }: Row<'sales'>, at: string): void {
  const spent = context.database.selectAll<{ customerId: string; amount: number }>(
    `SELECT customer_id AS customerId, -sum(amount) AS amount FROM customer_credits
     WHERE ref_type = 'sale' AND ref_id = ? GROUP BY customer_id HAVING sum(amount) < 0`,
    [id],
  );
  for (const { customerId, amount } of spent) {
    const note = `Void ${number}`;
    addCustomerCredit(context, {
      id: voidEntryId(id, customerId),
      customerId,
      amount,
      kind: 'ADJUST',
      refType: 'sale_void',
      refId: id,
      note,
      at,
    });
  }
}

/** Out of the accounts into which it came, whatever the payment settings say by now. */
function returnMoney(context: RequestContext, { id, number, location_id: locationId }: Row<'sales'>, at: string): void {
  const { database, session } = context;
  const taken = database.selectAll<{ bookingId: string; accountId: string; amount: number }>(
    `SELECT id AS bookingId, account_id AS accountId, amount FROM account_transactions
     WHERE ref_type = 'sale' AND ref_id = ? AND direction = 'IN' ORDER BY rowid`,
    [id],
  );
  for (const { bookingId, accountId, amount } of taken) {
    recordAccountTransaction(database, {
      id: voidEntryId(bookingId),
      accountId,
      direction: 'OUT',
      amount,
      at,
      category: 'SALE',
      refType: 'sale_void',
      refId: id,
      locationId,
      userId: session.userId,
      note: `Void ${number}`,
    });
  }
}
