import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import type { CartBill } from '../cart-payment.ts';
import { isPaidWithCredit, overlooksCredit, type PaymentEntry, withCredit } from '../tender-entry.ts';

/**
 * Who has paid ahead mustn't be booked as paying cash because nobody thought of the switch: the cashier is asked. Gives what
 * was entered, with the answer, or null where there is more to say or to give back. The balance belongs to whoever a debt
 * would belong to.
 */
export function useCreditQuestion(onAnswered: (entry: PaymentEntry) => void) {
  const { showDialog } = useNavigator();
  return async (
    bill: Pick<CartBill, 'total' | 'credit' | 'debtor' | 'mayPayLater'>,
    entry: PaymentEntry,
  ): Promise<PaymentEntry | null> => {
    if (!overlooksCredit(bill, entry)) return entry;
    const { total, credit, debtor } = bill;
    const rest = total - credit;
    const usesCredit = await showDialog<boolean>(
      <ConfirmDialog
        title={`Pakai saldo ${debtor}?`}
        text={rest > 0 ? `Saldonya ${formatRupiah(credit)}, sisa tagihan ${formatRupiah(rest)}.` : undefined}
        cancelLabel={entry.paysLater ? 'Tidak' : 'Tidak, tunai'}
        confirmLabel="Pakai saldo"
      />,
    );
    if (usesCredit === undefined) return null;
    const answered = usesCredit ? withCredit(bill, entry) : { ...entry, usesCredit };
    onAnswered(answered);
    return !usesCredit || isPaidWithCredit(bill, answered) ? answered : null;
  };
}
