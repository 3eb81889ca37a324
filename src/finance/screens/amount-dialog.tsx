import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { WhoseDrawer } from '../../cash/screens/whose-drawer.tsx';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { nowIso } from '../../core/time.ts';
import { DateTimeField } from '../../screen_pieces/date-time-field.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { usePaidAt } from './use-paid-at.tsx';

interface AmountDialogProps {
  title: string;
  submitLabel: string;
  initialAmount?: number;
  /** What is easily taken for it, and has a screen of its own. */
  notHere?: string | false;
  hint: string;
  /** Whether the money leaves the drawer, or comes to it. */
  isTaken: boolean;
  /** Asks since when it isn't there: somebody may have counted the drawer by now. */
  asksTime?: boolean;
  save: (amount: number, note: string, drawerId: string | null, at: string) => Promise<void>;
  /** What the user reads once the amount, such as "Rp50.000", is booked. */
  savedText: (amount: string) => string;
}

/** Asks how much money changes hands. */
export function AmountDialog(props: AmountDialogProps) {
  const { title, submitLabel, initialAmount, notHere, hint, isTaken, asksTime, save, savedText } = props;
  const close = useClose();
  const { showMessage } = useFeedback();
  const paidAt = usePaidAt();
  const start = { amount: amountFieldText(initialAmount), note: '', drawerId: null as string | null, at: paidAt.now };
  const saveTyped = async (typed: typeof start) => {
    const amount = amountFromField(typed.amount);
    const { note, drawerId } = typed;
    const at = asksTime ? await paidAt.timeOf(typed.at, { accountId: null, drawerId, amount }) : nowIso();
    await save(amount, note, drawerId, at);
    close();
    showMessage(savedText(formatRupiah(amount)));
  };
  const form = useForm(start, saveTyped, { check: ({ at }) => ({ at: paidAt.problemOf(at) }) });
  return (
    <FormDialog form={form} title={title} submitLabel={submitLabel}>
      {notHere && <Typography>{notHere}</Typography>}
      <MoneyField autoFocus label="Nominal" {...form.field('amount', hint)} />
      <WhoseDrawer
        accountId={null}
        taken={isTaken ? amountFromField(form.values.amount) : undefined}
        {...form.choice('drawerId')}
      />
      {asksTime && <DateTimeField label="Diambil pada" {...paidAt.range} {...form.field('at')} />}
      <TextField label="Catatan (opsional)" {...form.field('note')} />
    </FormDialog>
  );
}
