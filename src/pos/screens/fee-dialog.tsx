import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { amountFromField } from '../../core/formats.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { type FeeEntry, type FeeKind, feeLabels } from '../fee-kinds.ts';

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
      onSubmit={() => close({ kind, amount, note: note.trim() || null })}
    >
      <TextField
        select
        label="Jenis"
        value={kind}
        onChange={(event) => setKind(event.target.value as FeeKind)}
        slotProps={{ htmlInput: { 'data-testid': 'fee-kind' } }}
      >
        {Object.entries(feeLabels).map(([code, label]) => (
          <MenuItem key={code} value={code}>
            {label}
          </MenuItem>
        ))}
      </TextField>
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
