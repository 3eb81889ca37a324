import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { WhoseDrawer } from '../../cash/screens/whose-drawer.tsx';
import { debtPaymentHint } from '../../core/debts.ts';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { DebtPaymentMethod, ReceivableDetail } from '../receivable-detail.ts';

const methodLabels: Readonly<Record<DebtPaymentMethod, string>> = {
  CASH: 'Tunai',
  TRANSFER: 'Transfer',
  QRIS_STATIC: 'QRIS',
};

type ReceivablePaymentDialogProps = Pick<ReceivableDetail, 'receivable' | 'paymentMethods' | 'hasShifts'>;

/** A customer pays a debt, all at once or a part. */
export function ReceivablePaymentDialog({ receivable, paymentMethods, hasShifts }: ReceivablePaymentDialogProps) {
  const { id: receivableId, customerName, amount, paidAmount } = receivable;
  const rest = amount - paidAmount;
  const close = useClose();
  const { showMessage } = useFeedback();
  const known = {
    method: 'CASH' as DebtPaymentMethod,
    amount: amountFieldText(rest),
    note: '',
    drawerId: null as string | null,
  };
  const form = useForm(known, async (values) => {
    const payment = { ...values, receivableId, amount: amountFromField(values.amount) };
    const { status, remaining } = await call.receivables.payReceivable(payment);
    close();
    showMessage(status === 'PAID' ? 'Piutang lunas' : `Pembayaran dicatat · sisa ${formatRupiah(remaining)}`);
  });
  const entered = amountFromField(form.values.amount);
  return (
    <FormDialog
      form={form}
      title="Terima pembayaran piutang"
      submitLabel={`Simpan ${formatRupiah(entered)}`}
      submitId="receivable-pay-save"
      isReady={entered > 0 && entered <= rest}
    >
      <Typography>
        {customerName} · sisa {formatRupiah(rest)}
      </Typography>
      <ToggleChoice
        id="receivable-pay-method"
        options={Object.fromEntries(paymentMethods.map((method) => [method, methodLabels[method]]))}
        {...form.choice('method')}
      />
      <MoneyField
        label="Nominal diterima"
        data-testid="receivable-pay-amount"
        {...form.field('amount', debtPaymentHint(entered, rest, 'piutang'))}
      />
      <Button onClick={() => form.change({ amount: amountFieldText(rest) })} sx={{ alignSelf: 'start', my: -1 }}>
        Lunasi semua
      </Button>
      {form.values.method === 'CASH' && <WhoseDrawer accountId={null} {...form.choice('drawerId')} />}
      <TextField label="Catatan (opsional)" {...form.field('note')} />
      {form.values.method === 'CASH' && (
        <Typography variant="body2" color="textSecondary">
          Uang tunai masuk ke laci kasir{hasShifts && ' (tercatat di shift Anda bila sedang buka shift)'}.
        </Typography>
      )}
    </FormDialog>
  );
}
