import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { amountFromField, formatRupiah } from '../../core/formats.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { useAction } from '../../core/screens/use-action.ts';

interface CountDialogProps<Result> {
  title: string;
  explanation?: string;
  /** Undefined while it is still being added up. */
  expected: number | undefined;
  amountLabel: string;
  saveLabel: string;
  /** Says how the counted cash differs from what should be there. */
  differenceText: (expected: number, counted: number) => string;
  save: (counted: number, note: string) => Promise<Result>;
}

/** Somebody counts the money in a drawer and sees at once whether it is right. */
export function CountDialog<Result>(props: CountDialogProps<Result>) {
  const { title, explanation, expected, amountLabel, saveLabel, differenceText } = props;
  const close = useClose<Result>();
  const [amount, setAmount] = useState('');
  const [note, setNote] = useState('');
  const counted = amountFromField(amount);
  const save = useAction(async () => close(await props.save(counted, note)));
  useStayOpen(save.busy);
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <Stack sx={{ gap: 2 }}>
          {explanation && <Typography color="textSecondary">{explanation}</Typography>}
          <Typography data-testid="count-expected" sx={{ fontWeight: 600 }}>
            Uang di laci seharusnya: {expected === undefined ? '…' : formatRupiah(expected)}
          </Typography>
          <MoneyField
            autoFocus
            data-testid="count-amount"
            label={amountLabel}
            value={amount}
            onChange={(event) => setAmount(event.target.value)}
          />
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
            value={note}
            onChange={(event) => setNote(event.target.value)}
            slotProps={{ htmlInput: { 'data-testid': 'count-note' } }}
          />
        </Stack>
      </DialogContent>
      <DialogActions>
        <Button disabled={save.busy} onClick={() => close()}>
          Batal
        </Button>
        <Button
          variant="contained"
          data-testid="count-save"
          disabled={amount === '' || save.busy}
          onClick={() => save.run()}
        >
          {save.busy ? 'Menyimpan…' : saveLabel}
        </Button>
      </DialogActions>
    </>
  );
}
