import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { amountFromField } from '../../core/formats.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { SelectField } from '../../core/screens/select-field.tsx';
import { useForm } from '../../core/screens/use-form.ts';
import { trimOrNull } from '../../core/texts.ts';
import { type FeeEntry, type FeeKind, feeLabels } from '../fee-kinds.ts';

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
