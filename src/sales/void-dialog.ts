import { hasPermission } from '../core/access.ts';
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
    mayVoid,
    mayRequest: canAsk && !isRequested,
    isRequested,
    requestedReason: request?.isDeclined === false ? request.reason : '',
  };
}
