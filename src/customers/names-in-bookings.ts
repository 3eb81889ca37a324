import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { topupReason } from './top-up/top-up-texts.ts';

/** For customers of whom nothing may be known any more: texts in the books and on orders tell their names and numbers. */
export function forgetNamesInBookings(database: AppDatabase, customerIds: readonly string[]): void {
  const ids = [JSON.stringify(customerIds)];
  const people = '(SELECT value FROM json_each(?))';
  const [inDrawer, onAccount] = [{ reason: topupReason }, { note: topupReason }];
  const named = `reason IN (SELECT '${topupReason} ' || name FROM customers WHERE id IN ${people})`;
  updateWhere(database, 'cash_movements', inDrawer, named, ids);
  const topups = `SELECT ref_id FROM customer_credits WHERE ref_type = 'customer_credit' AND customer_id IN ${people}`;
  updateWhere(
    database,
    'account_transactions',
    onAccount,
    `ref_type = 'customer_credit' AND ref_id IN (${topups})`,
    ids,
  );
  const ofMerge = `ref_type = 'customer_merge' AND customer_id IN ${people}`;
  for (const table of ['customer_credits', 'loyalty_ledger'] as const) {
    updateWhere(database, table, { note: null }, ofMerge, ids);
  }
  const orders = `SELECT id FROM service_orders WHERE customer_id IN ${people}`;
  updateWhere(database, 'service_order_approvals', { customer_name: null }, `order_id IN (${orders})`, ids);
  const becameTheirs = `note IN (SELECT 'Pelanggan: ' || name FROM customers WHERE id IN ${people})`;
  updateWhere(database, 'service_order_events', { note: 'Pelanggan diganti' }, becameTheirs, ids);
  database.execute(
    `UPDATE service_order_events SET note = substr(note, 1, instr(note, ' ke ') - 1)
     WHERE channel = 'WHATSAPP' AND instr(note, ' ke ') > 0 AND order_id IN (${orders})`,
    ids,
  );
  const vehicles = `SELECT id FROM vehicles WHERE customer_id IN ${people}`;
  database.execute(`DELETE FROM outgoing_messages WHERE ref_id IN (${orders} UNION ALL ${vehicles})`, [...ids, ...ids]);
}
