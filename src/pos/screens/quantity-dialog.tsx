import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { parseQtyMilli } from '../../catalog/quantities.ts';
import { formatQtyMilli } from '../../core/formats.ts';

interface QuantityDialogProps {
  title: string;
  unitCode: string | null;
  /** In thousandths. */
  initial?: number;
}

/** Closes with the quantity in thousandths. */
export function QuantityDialog({ title, unitCode, initial = 1000 }: QuantityDialogProps) {
  const close = useClose<number>();
  const [text, setText] = useState(formatQtyMilli(initial));
  const quantity = parseQtyMilli(text);
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        if (quantity !== null) close(quantity);
      }}
    >
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <TextField
          label={`Jumlah (${unitCode ?? ''})`}
          autoFocus
          value={text}
          onFocus={(event) => event.target.select()}
          onChange={(event) => setText(event.target.value)}
          sx={{ mt: 1 }}
          slotProps={{ htmlInput: { inputMode: 'decimal', autoComplete: 'off', 'data-testid': 'quantity' } }}
        />
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Batal</Button>
        <Button type="submit" variant="contained" disabled={quantity === null}>
          OK
        </Button>
      </DialogActions>
    </form>
  );
}
