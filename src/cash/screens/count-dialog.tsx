import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { useEffect } from 'react';
import { amountFromField, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { lacksZero } from '../count-result.ts';

interface CountDialogProps<Result> {
  title: string;
  explanation?: string;
  /** Undefined while it is still being added up. */
  expected: number | undefined;
  amountLabel: string;
  saveLabel: string;
  /** Says how the counted cash differs from what should be there. */
  differenceText: (expected: number, counted: number) => string;
  /** Nobody can count again afterwards: what looks mistyped is asked about. */
  isFinal?: boolean;
  save: (counted: number, note: string) => Promise<Result>;
}

/** Somebody counts the money in a drawer and sees at once whether it is right. */
export function CountDialog<Result>(props: CountDialogProps<Result>) {
  const { title, explanation, expected, amountLabel, saveLabel, differenceText, isFinal = false } = props;
  const close = useClose<Result>();
  const { showDialog } = useNavigator();
  const form = useForm({ amount: '', note: '' }, async (values) => {
    const typed = amountFromField(values.amount);
    if (isFinal && expected !== undefined && lacksZero(expected, typed)) {
      if ((await showDialog<boolean>(zeroQuestion(expected, typed))) !== false) return;
    }
    close(await props.save(typed, values.note));
  });
  // While somebody counts, the app hears what other phones have sold.
  useEffect(() => void call.sync.syncNow(), []);
  const { amount } = form.values;
  const counted = amountFromField(amount);
  return (
    <FormDialog form={form} title={title} submitLabel={saveLabel} submitId="count-save" isReady={amount !== ''}>
      {explanation && <Typography sx={{ whiteSpace: 'pre-line' }}>{explanation}</Typography>}
      <Typography data-testid="count-expected" sx={{ fontWeight: 600 }}>
        Uang di laci seharusnya:{' '}
        <span style={{ whiteSpace: 'nowrap' }}>{expected === undefined ? '…' : formatRupiah(expected)}</span>
      </Typography>
      <MoneyField autoFocus data-testid="count-amount" label={amountLabel} {...form.field('amount')} />
      {/* Two lines are kept free, so that the buttons stay in their place while somebody types. */}
      <Typography
        role="status"
        data-testid="count-diff"
        sx={{ minHeight: '3em', fontWeight: 600, color: counted === expected ? 'success.main' : 'error.main' }}
      >
        {amount !== '' && expected !== undefined && differenceText(expected, counted)}
      </Typography>
      <TextField
        label="Catatan (opsional)"
        placeholder="mis. kembalian salah ke pelanggan"
        multiline
        {...form.field('note')}
        slotProps={{ htmlInput: { 'data-testid': 'count-note' } }}
      />
    </FormDialog>
  );
}

const zeroQuestion = (expected: number, counted: number) => (
  <ConfirmDialog
    title="Kurang satu nol?"
    text={`Dihitung ${formatRupiah(counted)}, seharusnya ${formatRupiah(expected)}.`}
    cancelLabel="Sudah benar"
    confirmLabel="Perbaiki"
  />
);
