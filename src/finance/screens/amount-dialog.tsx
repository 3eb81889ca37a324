import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { WhoseDrawer } from '../../cash/screens/whose-drawer.tsx';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

interface AmountDialogProps {
  title: string;
  submitLabel: string;
  initialAmount?: number;
  hint: string;
  /** Whether the money leaves the drawer, or comes to it. */
  isTaken: boolean;
  save: (amount: number, note: string, drawerId: string | null) => Promise<void>;
  /** What the user reads once the amount, such as "Rp50.000", is booked. */
  savedText: (amount: string) => string;
}

/** Asks how much money changes hands. */
export function AmountDialog({ title, submitLabel, initialAmount, hint, isTaken, save, savedText }: AmountDialogProps) {
  const close = useClose();
  const { showMessage } = useFeedback();
  const start = { amount: amountFieldText(initialAmount), note: '', drawerId: null as string | null };
  const form = useForm(start, async (typed) => {
    const amount = amountFromField(typed.amount);
    await save(amount, typed.note, typed.drawerId);
    close();
    showMessage(savedText(formatRupiah(amount)));
  });
  return (
    <FormDialog form={form} title={title} submitLabel={submitLabel}>
      <MoneyField autoFocus label="Nominal" {...form.field('amount', hint)} />
      <WhoseDrawer
        accountId={null}
        taken={isTaken ? amountFromField(form.values.amount) : undefined}
        {...form.choice('drawerId')}
      />
      <TextField label="Catatan (opsional)" {...form.field('note')} />
    </FormDialog>
  );
}
