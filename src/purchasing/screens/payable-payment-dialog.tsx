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
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PayableRow } from '../payable-rows.ts';
import { PaidFromField } from './paid-from-field.tsx';
import { usePaidBefore } from './use-paid-before.tsx';

/** Pays a supplier, all at once or a part. */
export function PayablePaymentDialog({ payable }: { payable: PayableRow }) {
  const { id: payableId, supplierName, amount, paidAmount } = payable;
  const rest = amount - paidAmount;
  const close = useClose();
  const { showMessage } = useFeedback();
  const askPaidBefore = usePaidBefore();
  const choices = useRead(call.purchasing.loadPaymentAccounts);
  const known = {
    amount: amountFieldText(rest),
    accountId: choices?.accountId ?? null,
    note: '',
    drawerId: null as string | null,
  };
  const form = useForm(known, async (values) => {
    const payment = { ...values, payableId, amount: amountFromField(values.amount) };
    const paidBeforeId = await askPaidBefore(payment.accountId, payment.amount);
    const outcome = await call.purchasing.recordPayablePayment({ ...payment, paidBeforeId });
    close();
    showMessage(outcome.status === 'PAID' ? 'Utang lunas' : `Pembayaran dicatat · sisa ${formatRupiah(outcome.rest)}`);
  });
  const entered = amountFromField(form.values.amount);
  const isReady = entered > 0 && entered <= rest && form.values.accountId !== null;
  return (
    <FormDialog
      form={form}
      title="Bayar utang supplier"
      submitLabel={`Bayar ${formatRupiah(entered)}`}
      submitId="payable-pay-save"
      isReady={isReady}
    >
      <Typography>
        {supplierName} · sisa {formatRupiah(rest)}
      </Typography>
      <MoneyField
        label="Nominal dibayar"
        data-testid="payable-pay-amount"
        {...form.field('amount', debtPaymentHint(entered, rest, 'utang'))}
      />
      <Button onClick={() => form.change({ amount: amountFieldText(rest) })} sx={{ alignSelf: 'start', my: -1 }}>
        Lunasi semua
      </Button>
      {choices?.accounts.length === 0 ? (
        <Typography>Belum ada akun kas/bank aktif.</Typography>
      ) : (
        <PaidFromField id="payable-pay-account" accounts={choices?.accounts ?? []} {...form.choice('accountId')} />
      )}
      {form.values.accountId && (
        <WhoseDrawer accountId={form.values.accountId} taken={entered} {...form.choice('drawerId')} />
      )}
      <TextField label="Catatan (opsional)" {...form.field('note')} />
    </FormDialog>
  );
}
