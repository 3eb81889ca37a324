import { afterHearingShifts } from '../cash/hear-shifts.ts';
import { forRight } from '../core/door.ts';
import { markDebtDiscussed } from './debt-book/debt-agreements.ts';
import { shareCustomerDebtLink } from './debt-book/debt-messages.ts';
import { eraseDebtContactData } from './debt-book/erase-contact.ts';
import { pendingDebtLinkRequests } from './debt-book/link-requests.ts';
import { decideTransferProof } from './debt-book/transfer-proofs.ts';
import { eraseCustomer } from './erase-customer.ts';
import { getReceivableDetail } from './receivable-detail.ts';
import { listReceivables } from './receivable-list.ts';
import { addReceivableNote } from './receivable-notes.ts';
import { payReceivable } from './receivable-payments.ts';
import { prepareReceivableReminder } from './receivable-reminder.ts';

export const operations = {
  ...forRight('finance.view', { getReceivableDetail, listReceivables, pendingDebtLinkRequests }),
  ...forRight('finance.manage', {
    addReceivableNote,
    decideTransferProof,
    eraseCustomer,
    eraseDebtContactData,
    markDebtDiscussed,
    payReceivable: afterHearingShifts(payReceivable),
    prepareReceivableReminder,
    shareCustomerDebtLink,
  }),
};
