import { useNavigator } from 'kovani_mobile_ui';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import type { CartBill } from '../cart-payment.ts';
import { overlooksCredit, type PaymentEntry } from '../tender-entry.ts';

/**
 * Who has paid ahead mustn't be booked as paying cash because nobody thought of the switch: the cashier is asked. Gives what
 * was entered, with the answer, or null where there was none. The balance belongs to whoever a debt would belong to.
 */
export function useCreditQuestion() {
  const { showDialog } = useNavigator();
  return async (
    bill: Pick<CartBill, 'total' | 'credit' | 'debtor'>,
    entry: PaymentEntry,
  ): Promise<PaymentEntry | null> => {
    if (!overlooksCredit(bill, entry)) return entry;
    const usesCredit = await showDialog<boolean>(
      <ConfirmDialog title={`Pakai saldo ${bill.debtor}?`} cancelLabel="Tidak, tunai" confirmLabel="Pakai saldo" />,
    );
    return usesCredit === undefined ? null : { ...entry, usesCredit };
  };
}
