import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { amountFromField } from '../../core/formats.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { SelectField } from '../../core/screens/select-field.tsx';
import { trimOrNull } from '../../core/texts.ts';
import { type FeeEntry, type FeeKind, feeLabels } from '../fee-kinds.ts';

const kinds = Object.entries(feeLabels).map(([id, name]) => ({ id: id as FeeKind, name }));

export function FeeDialog() {
  const close = useClose<FeeEntry>();
  const [kind, setKind] = useState<FeeKind>('PACKAGING');
  const [amountText, setAmountText] = useState('');
  const [note, setNote] = useState('');
  const amount = amountFromField(amountText);
  return (
    <FormDialog
      title="Biaya tambahan"
      submitLabel="Tambah"
      isReady={amount > 0}
      onSubmit={() => close({ kind, amount, note: trimOrNull(note) })}
    >
      <SelectField label="Jenis" id="fee-kind" value={kind} options={kinds} onChange={setKind} />
      <MoneyField
        label="Nominal"
        autoFocus
        value={amountText}
        onChange={(event) => setAmountText(event.target.value)}
      />
      <TextField label="Keterangan (opsional)" value={note} onChange={(event) => setNote(event.target.value)} />
    </FormDialog>
  );
}
