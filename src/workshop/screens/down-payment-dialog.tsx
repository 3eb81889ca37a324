import { useClose } from 'kovani_mobile_ui';
import { amountFieldText, amountFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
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
  return (
    <FormDialog form={form} title="Tambah DP" submitLabel="Simpan" submitId="dp-save">
      <MoneyField label="Nominal" autoFocus {...form.field('deposit')} data-testid="dp-amount" />
      <ToggleChoice id="dp-method" options={depositMethods} {...form.choice('method')} />
    </FormDialog>
  );
}
