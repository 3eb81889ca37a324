import { isWalkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import type { Row } from '../core/schema/contract.ts';
import { trimOrNull } from '../core/texts.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import type { ServiceOrder } from './order-records.ts';

/** How messages about an order greet its customer, and where they go. Who gave no name can't be written to. */
export function orderCustomer(
  database: AppDatabase,
  { customer_id }: Pick<ServiceOrder, 'customer_id'>,
): { greeting: string; phone: string | null } {
  const customer = isWalkInCustomer(customer_id)
    ? null
    : database.selectOne<Pick<Row<'customers'>, 'name' | 'phone'>>('SELECT name, phone FROM customers WHERE id = ?', [
        // What was fetched before a merge keeps the record that it had.
        resolveMergedCustomer(database, customer_id),
      ]);
  return { greeting: customer ? `Halo ${customer.name},` : 'Halo,', phone: trimOrNull(customer?.phone) };
}
