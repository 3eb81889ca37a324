import { useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime, localDateOf, timeText } from '../../core/dates.ts';
import { AppError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { nowIso } from '../../core/time.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';

/**
 * Suppliers may have been paid out of the drawer before anybody had time to note what for: that money leaves it once. Asks
 * whether it is what is paid now, and gives its id then.
 */
export function usePaidBefore() {
  const { showDialog } = useNavigator();
  return async (accountId: string | null, amount: number): Promise<string | null> => {
    const paid = await call.purchasing.findPaidBefore(accountId, amount);
    if (!paid) return null;
    const { id, at, userName, reason } = paid;
    const time = localDateOf(at) === localDateOf(nowIso()) ? timeText(new Date(at)) : formatDayMonthTime(at);
    const who = [userName, time].filter(Boolean).join(', ');
    const isSame = await showDialog<boolean>(
      <ConfirmDialog
        title={`Sudah dicatat sebagai Kas keluar ${formatRupiah(amount)} (${who}: ${reason})?`}
        cancelLabel="Tidak, baru dibayar"
        confirmLabel="Ya, uang yang sama"
        ids={{ cancel: 'gr-pay-now', confirm: 'gr-paid-before' }}
      />,
    );
    if (isSame === undefined) throw new AppError('CANCELLED', 'Dibatalkan');
    return isSame ? id : null;
  };
}
