import { hasPermission } from '../core/access.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';
import type { RequestContext } from '../core/request-context.ts';
import { requireOwnOutletSale } from './document-outlet.ts';
import { type MoneyOut, moneyOfVoid } from './money-of-void.ts';
import { findVoidRequest } from './void-request.ts';

/** What the dialog that voids a sale shows before anybody decides. */
interface VoidDialogData {
  number: string;
  grandTotal: number;
  money: MoneyOut[];
  hasCustomer: boolean;
  /** Of the service order that is unpaid again after it. */
  orderNumber: string | null;
  /** Without it a supervisor must approve. */
  mayVoid: boolean;
  mayRequest: boolean;
  isRequested: boolean;
  /** What was given as the reason when somebody asked for it. */
  requestedReason: string;
}

export function loadVoidDialog(context: RequestContext, saleId: string): VoidDialogData {
  const { database } = context;
  const sale = requireOwnOutletSale(context, saleId);
  const mayVoid = hasPermission(context, 'sales.void');
  const canAsk = !mayVoid && hasTable(database, 'approval_requests');
  const request = findVoidRequest(database, sale);
  const isRequested = canAsk && request?.isDeclined === false;
  return {
    number: sale.number,
    grandTotal: sale.grand_total,
    money: moneyOfVoid(database, saleId),
    hasCustomer: sale.customer_id !== null,
    orderNumber: sale.grand_total > 0 ? numberOfPaidOrder(database, saleId) : null,
    mayVoid,
    mayRequest: canAsk && !isRequested,
    isRequested,
    requestedReason: request?.isDeclined === false ? request.reason : '',
  };
}

function numberOfPaidOrder(database: AppDatabase, saleId: string): string | null {
  if (!hasTable(database, 'service_orders')) return null;
  const order = database.selectOne<{ number: string }>(
    'SELECT number FROM service_orders WHERE sale_id = ?1 OR prepaid_sale_id = ?1',
    [saleId],
  );
  return order?.number ?? null;
}
