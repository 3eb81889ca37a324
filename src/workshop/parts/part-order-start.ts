import { hasPermission } from '../../core/access.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { searchSuppliers } from '../../purchasing/supplier-search.ts';
import { getServiceOrderRow } from '../../service_orders/order-records.ts';
import { partDepositRequired } from './part-deposit.ts';

/** What has to be known before a part is ordered for a customer. */
export interface PartOrderStart {
  /** What the customer has to pay first, 0 when nothing. */
  missingDeposit: number;
  /** None for who doesn't buy. */
  suppliers: { id: string; name: string }[];
  /** When the customer was told that the vehicle will be done. */
  promisedAt: string | null;
}

export function loadPartOrderStart(context: RequestContext, orderId: string, lineId: string): PartOrderStart {
  const { deposit_amount: deposit, promised_at: promisedAt } = getServiceOrderRow(context.database, orderId);
  const suppliers = hasPermission(context, 'purchasing.view')
    ? searchSuppliers(context, { includeInactive: false })
    : [];
  return {
    missingDeposit: Math.max(0, partDepositRequired(context, orderId, lineId) - deposit),
    suppliers: suppliers.map(({ id, name }) => ({ id, name })),
    promisedAt,
  };
}
