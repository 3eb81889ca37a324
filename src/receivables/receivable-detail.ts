import { cashRecordingMode } from '../cash/cash-settings.ts';
import { paymentSettings } from '../cash/payment-settings.ts';
import { hasPermission } from '../core/access.ts';
import type { DebtPayment } from '../core/debts.ts';
import type { RequestContext } from '../core/request-context.ts';
import { shownPhone } from '../customers/customer-view.ts';
import { type DebtContactPanelState, debtContactPanel } from './debt-book/debt-contact-panel.ts';
import { getOwnReceivable, otherDebts, type ReceivableRow, selectReceivables } from './receivable-rows.ts';

/** A debt with all that has happened to it. */
export interface ReceivableDetail {
  receivable: ReceivableRow;
  /** What the customer still owes besides this debt. */
  otherDebts: number;
  /** Masked for who may not see it. */
  phone: string | null;
  mayReach: boolean;
  /** The oldest first. */
  payments: ReceivablePaymentRow[];
  /** The newest first. */
  notes: ReceivableNote[];
  debtBook: DebtContactPanelState | null;
  paymentMethods: DebtPaymentMethod[];
  hasShifts: boolean;
}

interface ReceivablePaymentRow extends DebtPayment {
  method: string;
}

interface ReceivableNote {
  id: string;
  at: string;
  note: string;
  userName: string | null;
}

/** How a customer can pay a debt. */
export type DebtPaymentMethod = 'CASH' | 'TRANSFER' | 'QRIS_STATIC';

const debtPaymentMethods: readonly DebtPaymentMethod[] = ['CASH', 'TRANSFER', 'QRIS_STATIC'];

export function getReceivableDetail(context: RequestContext, receivableId: string): ReceivableDetail {
  const { database } = context;
  const stored = getOwnReceivable(context, receivableId);
  const { customer_id } = stored;
  const [receivable] = selectReceivables(context, 'r.id = ?', [receivableId]) as [ReceivableRow];
  const customer = database.selectOne<{ phone: string | null }>('SELECT phone FROM customers WHERE id = ?', [
    customer_id,
  ]);
  const phone = customer?.phone || null;
  const { enabledMethods } = paymentSettings(database);
  return {
    receivable,
    otherDebts: otherDebts(database, stored),
    phone: shownPhone(context, phone),
    mayReach: hasPermission(context, 'customers.contact') && phone !== null && /\d/.test(phone),
    payments: database.selectAll(
      `SELECT p.id, p.at, p.amount, p.method, p.note, a.name AS accountName, u.name AS userName
       FROM receivable_payments p LEFT JOIN cash_accounts a ON a.id = p.account_id LEFT JOIN users u ON u.id = p.user_id
       WHERE p.receivable_id = ? ORDER BY p.at, p.rowid`,
      [receivableId],
    ),
    notes: database.selectAll(
      `SELECT n.id, n.at, n.note, u.name AS userName FROM receivable_notes n LEFT JOIN users u ON u.id = n.user_id
       WHERE n.receivable_id = ? ORDER BY n.at DESC, n.rowid DESC`,
      [receivableId],
    ),
    debtBook: debtContactPanel(context, customer_id),
    paymentMethods: debtPaymentMethods.filter((method) => enabledMethods.includes(method)),
    hasShifts: cashRecordingMode(database) === 'SHIFT',
  };
}
