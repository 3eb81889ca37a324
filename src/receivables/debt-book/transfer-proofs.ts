import { ensureCashAccount } from '../../cash/cash-accounts.ts';
import { writeAuditLog } from '../../core/audit.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, fail, notFoundError, validationError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { stableTextId } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { firstLetters } from '../../core/texts.ts';
import { postReceivablePayment } from '../receivable-payments.ts';
import { debtBookConfig } from './debt-book-config.ts';
import { type DebtContact, getDebtBookContact } from './debt-contacts.ts';
import { debtSummaryOf } from './debt-summary.ts';
import { markLinkRequestDecision, readPayload } from './link-requests.ts';
import { type OpenDebt, openDebtsOf, sumOfDebts } from './open-debts.ts';

/**
 * Takes what a debtor says they have transferred as paid, or tells why not. Gives what they still owe. They have typed the
 * amount themselves: what is more than their debts is taken only when somebody has been asked about it.
 */
export function decideTransferProof(
  context: RequestContext,
  requestId: string,
  accept: boolean,
  reasonText = '',
  isExcessAgreed = false,
): number {
  const { database, session } = context;
  return runInTransaction(database, () => {
    const proof =
      database.selectOne<Row<'utang_link_requests'>>(
        "SELECT * FROM utang_link_requests WHERE id = ? AND kind = 'PROOF'",
        [requestId],
      ) ?? fail(notFoundError('Bukti transfer'));
    if (readPayload(proof.payload_json).decision) throw new AppError('DECIDED', 'Bukti ini sudah diputuskan.');
    const contact = getDebtBookContact(context, proof.contact_id);
    const amount = proof.amount ?? 0;
    if (accept) {
      acceptTransferProof(context, contact, amount, { requestId, isExcessAgreed });
      markLinkRequestDecision(database, proof, { decision: 'ACCEPTED', acceptedAmount: amount });
    } else {
      const reason = firstLetters(reasonText.trim(), 200);
      if (reason === '') throw validationError('Tulis alasan menolak (mis. belum masuk di rekening).', 'reason');
      markLinkRequestDecision(database, proof, { decision: 'REJECTED', reason });
    }
    writeAuditLog(database, session.userId, accept ? 'ACCEPT' : 'REJECT', 'utang_link_requests', {
      entityId: requestId,
      after: accept ? { amount } : null,
    });
    return debtSummaryOf(database, contact).theyOwe;
  });
}

function acceptTransferProof(
  context: RequestContext,
  contact: DebtContact,
  amount: number,
  { requestId, isExcessAgreed }: { requestId: string; isExcessAgreed: boolean },
): void {
  const { database } = context;
  const payments = planProofPayments(openDebtsOf(database, contact), amount, isExcessAgreed);
  const accountId = ensureCashAccount(database, debtBookConfig.transferAccount);
  for (const payment of payments) {
    // Two phones may accept it before they have heard of each other.
    const id = stableTextId(`debt-proof|${requestId}|${payment.receivableId}`);
    const paid = { ...payment, method: 'TRANSFER', note: 'Bukti transfer dari tautan' };
    postReceivablePayment(context, paid, { accountId, id, mayExceedDebt: isExcessAgreed });
  }
}

/** Which debts an amount pays, the oldest first. What is more than all of them together goes with the last. */
function planProofPayments(
  debts: readonly Pick<OpenDebt, 'id' | 'rest'>[],
  amount: number,
  isExcessAgreed: boolean,
): { receivableId: string; amount: number }[] {
  const total = sumOfDebts(debts);
  if (amount < 1) throw new AppError('AMOUNT_INVALID', 'Jumlah harus lebih dari 0');
  if (amount > debtBookConfig.maxAmount) throw new AppError('AMOUNT_TOO_BIG', 'Jumlah paling banyak Rp999.999.999');
  if (total === 0) throw new AppError('NOTHING_OPEN', 'Tidak ada sisa utang');
  if (amount > total && !isExcessAgreed) {
    throw new AppError('OVERPAY', `Lebih ${formatRupiah(amount - total)} dari sisa. Catat sebagai utang saya ke dia?`);
  }
  let left = amount;
  return debts.flatMap(({ id, rest }, index) => {
    const part = index === debts.length - 1 ? left : Math.min(rest, left);
    left -= part;
    return part > 0 ? { receivableId: id, amount: part } : [];
  });
}
