import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useForm } from '../../core/screens/use-form.ts';

interface AmountDialogProps {
  title: string;
  submitLabel: string;
  initialAmount?: number;
  hint: string;
  save: (amount: number, note: string) => Promise<void>;
  /** What the user reads once the amount, such as "Rp50.000", is booked. */
  savedText: (amount: string) => string;
}

/** Asks how much money changes hands. */
export function AmountDialog({ title, submitLabel, initialAmount, hint, save, savedText }: AmountDialogProps) {
  const close = useClose();
  const { showMessage } = useFeedback();
  const form = useForm({ amount: amountFieldText(initialAmount), note: '' }, async (typed) => {
    const amount = amountFromField(typed.amount);
    await save(amount, typed.note);
    close();
    showMessage(savedText(formatRupiah(amount)));
  });
  return (
    <FormDialog form={form} title={title} submitLabel={submitLabel}>
      <MoneyField autoFocus label="Nominal" {...form.field('amount', hint)} />
      <TextField label="Catatan (opsional)" {...form.field('note')} />
    </FormDialog>
  );
}
