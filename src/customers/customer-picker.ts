import { hasPermission } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { searchCustomers } from './customer-search.ts';
import type { CustomerView } from './customer-view.ts';
import { duplicatePhoneHints } from './same-phone.ts';

export interface PickableCustomer extends CustomerView {
  /** The name of another customer with the same number: perhaps they are one person. */
  samePhoneAs: string | null;
}

interface CustomerPicker {
  customers: PickableCustomer[];
  mayAddCustomer: boolean;
}

export function loadCustomerPicker(context: RequestContext, search: string): CustomerPicker {
  const customers = searchCustomers(context, search, 30);
  const hints = duplicatePhoneHints(
    context.database,
    customers.map(({ id }) => id),
  );
  return {
    customers: customers.map((customer) => ({ ...customer, samePhoneAs: hints.get(customer.id)?.name ?? null })),
    mayAddCustomer: hasPermission(context, 'customers.manage'),
  };
}
