import { hasPermission } from '../core/access.ts';
import type { RequestContext } from '../core/request-context.ts';
import { isModuleOn } from '../core/settings.ts';
import { customerPriceGroups, offersPriceGroup } from './customer-save.ts';
import { type CustomerView, getCustomer, getLiveCustomer } from './customer-view.ts';

/** What the form of a customer begins with, and what can be chosen in it. */
export interface CustomerForm {
  /** Null for a new one. */
  customer: CustomerView | null;
  customerGroup: string;
  offersPriceGroup: boolean;
  creditLimit: number;
  priceGroups: string[];
  /** The store keeps debts, so customers can have a limit. */
  keepsDebts: boolean;
}

export function loadCustomerForm(context: RequestContext, customerId: string | null): CustomerForm {
  const { database } = context;
  const stored = customerId === null ? null : getLiveCustomer(database, customerId);
  return {
    customer: stored && getCustomer(context, stored.id),
    customerGroup: stored?.customer_group ?? '',
    offersPriceGroup: offersPriceGroup(database, stored?.customer_group ?? null),
    creditLimit: stored?.credit_limit ?? 0,
    priceGroups: hasPermission(context, 'catalog.view') ? customerPriceGroups(database) : [],
    keepsDebts: isModuleOn(database, 'finance'),
  };
}
