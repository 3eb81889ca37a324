import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import type { CartBill } from '../cart-payment.ts';
import { overlooksCredit, type PaymentEntry } from '../tender-entry.ts';

/**
 * Who has paid ahead mustn't be booked as paying cash because nobody thought of the switch: the cashier is asked. Gives what
 * was entered, with the answer, or null where somebody has yet to say how the rest is paid. The balance belongs to whoever a
 * debt would belong to.
 */
export function useCreditQuestion(onAnswered: (entry: PaymentEntry) => void) {
  const { showDialog } = useNavigator();
  return async (
    { total, credit, debtor }: Pick<CartBill, 'total' | 'credit' | 'debtor'>,
    entry: PaymentEntry,
  ): Promise<PaymentEntry | null> => {
    if (!overlooksCredit({ total, credit }, entry)) return entry;
    const rest = total - credit;
    const usesCredit = await showDialog<boolean>(
      <ConfirmDialog
        title={`Pakai saldo ${debtor}?`}
        text={rest > 0 ? `Saldonya ${formatRupiah(credit)}, sisa tagihan ${formatRupiah(rest)}.` : undefined}
        cancelLabel="Tidak, tunai"
        confirmLabel="Pakai saldo"
      />,
    );
    if (usesCredit === undefined) return null;
    const answered = { ...entry, usesCredit };
    onAnswered(answered);
    return usesCredit && rest > 0 ? null : answered;
  };
}
