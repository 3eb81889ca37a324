import type { RequestContext } from '../../core/request-context.ts';
import { type DebtAgreement, latestDebtAgreement } from './debt-agreements.ts';
import { debtBookContactOfCustomer } from './debt-contacts.ts';
import { type PendingLinkRequest, pendingDebtLinkRequests } from './link-requests.ts';

/** What the debt book has to say where somebody looks at a customer's debt. */
export interface DebtContactPanelState {
  contactId: string;
  /** There is a page on which the customer sees the debts. */
  hasLink: boolean;
  agreement: DebtAgreement | null;
  isDisputed: boolean;
  remindStoppedAt: string | null;
  requests: PendingLinkRequest[];
}

/** Null for customers who aren't in the debt book. */
export function debtContactPanel(context: RequestContext, customerId: string): DebtContactPanelState | null {
  const { database } = context;
  const contact = debtBookContactOfCustomer(database, customerId);
  return (
    contact && {
      contactId: contact.id,
      hasLink: contact.track_code !== null,
      agreement: latestDebtAgreement(database, contact.id),
      isDisputed: contact.disputed_at !== null,
      remindStoppedAt: contact.remind_stopped_at,
      requests: pendingDebtLinkRequests(context, contact.id),
    }
  );
}
