import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { useClose, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { amountFromField } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import type { MoneyDirection } from '../account-transactions.ts';

const words: Record<MoneyDirection, { title: string; example: string }> = {
  IN: { title: 'Kas masuk', example: 'mis. tambah uang kecil' },
  OUT: { title: 'Kas keluar', example: 'mis. beli oli bekas / buang limbah' },
};

/** Puts money into the drawer by hand, or takes some out. */
export function CashMoveDialog({ direction }: { direction: MoneyDirection }) {
  const close = useClose();
  const [amount, setAmount] = useState('');
  const [reason, setReason] = useState('');
  const save = useAction(async () => {
    await call.recordDrawerCash(direction, amountFromField(amount), reason);
    close();
  });
  useStayOpen(save.busy);
  const { title, example } = words[direction];
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <Stack sx={{ gap: 2, pt: 1 }}>
          <MoneyField autoFocus label="Nominal" value={amount} onChange={(event) => setAmount(event.target.value)} />
          <TextField
            label="Keterangan"
            placeholder={example}
            value={reason}
            onChange={(event) => setReason(event.target.value)}
          />
        </Stack>
      </DialogContent>
      <DialogActions>
        <Button disabled={save.busy} onClick={() => close()}>
          Batal
        </Button>
        <Button variant="contained" disabled={save.busy} onClick={() => save.run()}>
          {save.busy ? 'Menyimpan…' : 'Simpan'}
        </Button>
      </DialogActions>
    </>
  );
}
