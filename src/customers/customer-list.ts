import type { RequestContext } from '../core/request-context.ts';
import { searchCustomers } from './customer-search.ts';
import type { CustomerView } from './customer-view.ts';
import { duplicatePhoneHints } from './same-phone.ts';

export interface ListedCustomer extends CustomerView {
  /** The name of another customer with the same number: perhaps they are one person. */
  samePhoneAs: string | null;
}

export function loadCustomerList(
  context: RequestContext,
  { search, limit }: { search: string; limit: number },
): ListedCustomer[] {
  const customers = searchCustomers(context, search, limit);
  const hints = duplicatePhoneHints(
    context.database,
    customers.map(({ id }) => id),
  );
  return customers.map((customer) => ({ ...customer, samePhoneAs: hints.get(customer.id)?.name ?? null }));
}
