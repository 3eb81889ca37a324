import * as v from 'valibot';
import type { SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import { hasTable, updateWhere } from '../../core/database/rows.ts';
import { readJson, readList } from '../../core/json.ts';
import type { Row } from '../../core/schema/contract.ts';
import { tableBillShape, withoutVoidedReceipt } from './table-bill.ts';

/** Guests who order by the code on their table see what was paid; a voided payment leaves their bill. */
export const qrTableBillsHook: SaleHook = {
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
      const change = { bill_json: JSON.stringify(bill), history_json: JSON.stringify(history), updated_at: at };
      updateWhere(database, 'online_orders', change, 'id = ?', [order.id]);
    }
  },
};
