import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import Typography from '@mui/material/Typography';
import { AmountRow, LargeAmountRow, useClose } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { sumOf } from '../../core/sum-of.ts';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useEnterKey } from '../../screen_pieces/use-enter-key.ts';
import { type EnteredPayment, isLikelyChange } from '../tender-entry.ts';

interface PaymentFootProps {
  payment: EnteredPayment;
  /** Who will owe what is missing. */
  debtor: string | null;
  /** As in `CartBill`. */
  debtLeft: number | null;
  busy: boolean;
  /** Nothing can be paid now, whatever was entered. */
  isBlocked?: boolean;
  onFinish: () => unknown;
}

/** What is given back or still missing, and the button that takes the money. */
export function PaymentFoot({ payment, debtor, debtLeft, busy, isBlocked = false, onFinish }: PaymentFootProps) {
  const { change, missing, becomesDebt, isEnough, payments } = payment;
  const close = useClose();
  const finish = useEnterKey();
  const cash = sumOf(payments.filter(({ method }) => method === 'CASH').map(({ amount }) => amount));
  const debtLabel = debtor ? `Piutang ${debtor}` : 'Sisa jadi piutang';
  return (
    <>
      {/* In sight above the keyboard, and of one height, so that nothing moves while somebody types. */}
      <Box sx={{ px: 3, pt: 1, minHeight: '3.25rem', flexShrink: 0 }}>
        {change > 0 && <LargeAmountRow label="Kembalian" value={formatRupiah(change)} id="kembalian" />}
        {/* Who types nothing says that all was paid in cash. */}
        {change === 0 && missing === 0 && cash > 0 && (
          <AmountRow label="Diterima tunai" value={formatRupiah(cash)} strong />
        )}
        {missing > 0 && <AmountRow label={becomesDebt ? debtLabel : 'Kurang'} value={formatRupiah(missing)} strong />}
        {becomesDebt && debtLeft !== null && (
          <Typography variant="body2" sx={{ color: missing > debtLeft ? 'warning.main' : 'text.secondary' }}>
            Limit piutang tersisa {formatRupiah(debtLeft)}
          </Typography>
        )}
      </Box>
      <DialogActions sx={{ px: 2, pb: 2 }}>
        <Button disabled={busy} onClick={() => close()}>
          Batal
        </Button>
        <SaveButton
          ref={isLikelyChange(change) ? finish : null}
          data-testid="pay-finish"
          busy={busy}
          disabled={!isEnough || isBlocked}
          onClick={onFinish}
          sx={{ minHeight: 52, flexGrow: 1, fontSize: '1.125rem' }}
        >
          Selesaikan
        </SaveButton>
      </DialogActions>
    </>
  );
}
