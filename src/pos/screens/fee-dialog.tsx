import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import MenuItem from '@mui/material/MenuItem';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { amountFromField } from '../../core/formats.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { type FeeEntry, type FeeKind, feeLabels } from '../fee-kinds.ts';

export function FeeDialog() {
  const close = useClose<FeeEntry>();
  const [kind, setKind] = useState<FeeKind>('PACKAGING');
  const [amountText, setAmountText] = useState('');
  const [note, setNote] = useState('');
  const amount = amountFromField(amountText);
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        if (amount > 0) close({ kind, amount, note: note.trim() || null });
      }}
    >
      <DialogTitle>Biaya tambahan</DialogTitle>
      <DialogContent>
        <Stack sx={{ gap: 2, pt: 1 }}>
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
        </Stack>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Batal</Button>
        <Button type="submit" variant="contained" disabled={amount === 0}>
          Tambah
        </Button>
      </DialogActions>
    </form>
  );
}
