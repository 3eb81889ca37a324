/*
 * Collects the kind, amount and note of an extra fee and closes with them as one entry; adding it
 * to anything is left to the caller. The amount stays text while it is edited, and the form is
 * ready only once that text reads as more than zero.
 */
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { amountFromField } from '../../core/formats.ts';
import { trimOrNull } from '../../core/texts.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { type FeeEntry, type FeeKind, feeLabels } from '../fee-kinds.ts';

/**
 * Object.entries gives its keys as plain strings, hence the cast. A kind added to feeLabels shows
 * up in the select by itself.
 */
const kinds = Object.entries(feeLabels).map(([id, name]) => ({ id: id as FeeKind, name }));

export function FeeDialog() {
  const close = useClose<FeeEntry>();
  const form = useForm({ kind: 'PACKAGING' as FeeKind, amount: '', note: '' }, ({ kind, amount, note }) =>
    close({ kind, amount: amountFromField(amount), note: trimOrNull(note) }),
  );
  return (
    <FormDialog
      form={form}
      title="Biaya tambahan"
      submitLabel="Tambah"
      isReady={amountFromField(form.values.amount) > 0}
    >
      <SelectField label="Jenis" id="fee-kind" options={kinds} {...form.choice('kind')} />
      <MoneyField label="Nominal" autoFocus {...form.field('amount')} />
      <TextField label="Keterangan (opsional)" {...form.field('note')} />
    </FormDialog>
  );
}
