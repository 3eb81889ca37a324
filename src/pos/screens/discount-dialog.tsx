import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';
import ToggleButton from '@mui/material/ToggleButton';
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup';
import { useClose } from 'kovani_mobile_ui';
import { type ChangeEvent, useState } from 'react';
import type { DiscountValue } from '../../catalog/pricing/cart-totals.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { discountFieldText, parseDiscount } from '../discount-entry.ts';

/** Null takes the discount away. */
export type DiscountAnswer = { discount: DiscountValue | null };

interface DiscountDialogProps {
  /** What the discount is for. */
  subject: string;
  discount: DiscountValue | null;
}

export function DiscountDialog({ subject, discount }: DiscountDialogProps) {
  const close = useClose<DiscountAnswer>();
  const [type, setType] = useState<DiscountValue['type']>(discount?.type ?? 'AMOUNT');
  const [text, setText] = useState(discount ? discountFieldText(discount) : '');
  const typed = parseDiscount(type, text);
  const isReady = typed !== null || text.trim() === '';
  const field = {
    autoFocus: true,
    label: 'Diskon',
    value: text,
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => setText(event.target.value),
  };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        if (isReady) close({ discount: typed });
      }}
    >
      <DialogTitle>Diskon {subject}</DialogTitle>
      <DialogContent>
        <ToggleButtonGroup
          exclusive
          fullWidth
          value={type}
          onChange={(_, chosen) => chosen && setType(chosen)}
          sx={{ mb: 2 }}
        >
          <ToggleButton value="AMOUNT">Rp</ToggleButton>
          <ToggleButton value="PERCENT">%</ToggleButton>
        </ToggleButtonGroup>
        {type === 'AMOUNT' ? (
          <MoneyField {...field} data-testid="discount-value" />
        ) : (
          <TextField
            {...field}
            slotProps={{
              htmlInput: { inputMode: 'decimal', autoComplete: 'off', 'data-testid': 'discount-value' },
              input: { endAdornment: <InputAdornment position="end">%</InputAdornment> },
            }}
          />
        )}
      </DialogContent>
      <DialogActions>
        {discount && <Button onClick={() => close({ discount: null })}>Hapus diskon</Button>}
        <Button onClick={() => close()}>Batal</Button>
        <Button type="submit" variant="contained" disabled={!isReady}>
          Pakai
        </Button>
      </DialogActions>
    </form>
  );
}
