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
import type { ReceivablePaymentResult } from '../receivable-payments.ts';

const methodLabels: Readonly<Record<DebtPaymentMethod, string>> = {
  CASH: 'Tunai',
  TRANSFER: 'Transfer',
  QRIS_STATIC: 'QRIS',
};

type ReceivablePaymentDialogProps = Pick<
  ReceivableDetail,
  'receivable' | 'otherDebts' | 'paymentMethods' | 'hasShifts'
>;

/** A customer pays a debt, all at once or a part. */
export function ReceivablePaymentDialog(props: ReceivablePaymentDialogProps) {
  const { receivable, otherDebts, paymentMethods, hasShifts } = props;
  const { id: receivableId, customerName, amount, paidAmount } = receivable;
  const rest = amount - paidAmount;
  const close = useClose();
  const { showMessage } = useFeedback();
  const known = {
    method: 'CASH' as DebtPaymentMethod,
    amount: '',
    note: '',
    drawerId: null as string | null,
  };
  const form = useForm(known, async (values) => {
    const payment = { ...values, receivableId, amount: amountFromField(values.amount) };
    const result = await call.receivables.payReceivable(payment);
    close();
    showMessage(paidText(result));
  });
  const entered = amountFromField(form.values.amount);
  return (
    <FormDialog
      form={form}
      title="Terima pembayaran piutang"
      submitLabel={entered > 0 ? `Simpan ${formatRupiah(entered)}` : 'Simpan'}
      submitId="receivable-pay-save"
      isReady={entered > 0 && entered <= rest}
    >
      <Typography>
        {customerName} · sisa {formatRupiah(rest)}
        {otherDebts > 0 && ` · ${stillOwed(otherDebts)}`}
      </Typography>
      <ToggleChoice
        id="receivable-pay-method"
        options={Object.fromEntries(paymentMethods.map((method) => [method, methodLabels[method]]))}
        {...form.choice('method')}
      />
      <MoneyField
        autoFocus
        label="Nominal diterima"
        data-testid="receivable-pay-amount"
        {...form.field('amount', debtPaymentHint(entered, rest, 'piutang'))}
      />
      <Button onClick={() => form.change({ amount: amountFieldText(rest) })} sx={{ alignSelf: 'start', my: -1 }}>
        {otherDebts > 0 ? 'Lunasi nota ini' : 'Lunasi semua'}
      </Button>
      {form.values.method === 'CASH' && <WhoseDrawer accountId={null} {...form.choice('drawerId')} />}
      <TextField label="Catatan (opsional)" {...form.field('note')} />
      {form.values.method === 'CASH' && (
        <Typography variant="body2" color="textSecondary">
          Uang tunai masuk ke laci kasir{hasShifts && ' (tercatat di shift Anda bila sedang buka shift)'}.
        </Typography>
      )}
      {form.values.method === 'TRANSFER' && (
        <Typography variant="body2" color="textSecondary">
          Catat setelah uangnya masuk di rekening.
        </Typography>
      )}
    </FormDialog>
  );
}

const stillOwed = (otherDebts: number): string => `nota lain masih ${formatRupiah(otherDebts)}`;

function paidText({ status, remaining, otherDebts }: ReceivablePaymentResult): string {
  if (status === 'OPEN') return `Pembayaran dicatat · sisa ${formatRupiah(remaining)}`;
  return otherDebts > 0 ? `Nota ini lunas · ${stillOwed(otherDebts)}` : 'Piutang lunas';
}
