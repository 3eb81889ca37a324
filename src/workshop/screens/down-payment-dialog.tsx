import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { type DepositMethod, depositMethods } from '../intake-form.ts';

interface DownPaymentDialogProps {
  orderId: string;
  /** What is asked for; the customer may pay more. */
  due?: number;
}

/** Closes with true once the money is in. */
export function DownPaymentDialog({ orderId, due = 0 }: DownPaymentDialogProps) {
  const close = useClose<boolean>();
  const known = { deposit: amountFieldText(due), method: 'CASH' as DepositMethod };
  const form = useForm(known, async ({ deposit, method }) => {
    await call.serviceOrders.receiveDownPayment(orderId, { amount: amountFromField(deposit), method });
    close(true);
  });
  const left = useLeftToPay(orderId);
  return (
    <FormDialog form={form} title="Tambah DP" submitLabel="Simpan" submitId="dp-save">
      <MoneyField label="Nominal" autoFocus {...form.field('deposit')} data-testid="dp-amount" />
      {left !== null && amountFromField(form.values.deposit) > left && (
        <Typography variant="body2" sx={{ color: 'warning.main', mt: -1 }}>
          Lebih dari sisa tagihan {formatRupiah(left)}
        </Typography>
      )}
      <ToggleChoice id="dp-method" options={depositMethods} {...form.choice('method')} />
    </FormDialog>
  );
}

/** Null while nothing has a price. */
function useLeftToPay(orderId: string): number | null {
  const { answer: order } = useReadOrRefusal(call.workshop.loadServiceOrder, orderId);
  const total = order?.estimate.totals?.total ?? 0;
  return total > 0 ? Math.max(0, total - (order?.money?.payment.paidAmount ?? 0)) : null;
}
