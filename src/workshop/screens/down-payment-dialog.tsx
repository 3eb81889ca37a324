import { useClose } from 'kovani_mobile_ui';
import { amountFieldText, amountFromField } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { ToggleChoice } from '../../core/screens/toggle-choice.tsx';
import { useForm } from '../../core/screens/use-form.ts';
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
