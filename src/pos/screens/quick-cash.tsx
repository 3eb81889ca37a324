import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { formatRupiah } from '../../core/formats.ts';
import { hasKeyboardOnScreen } from '../../screen_pieces/use-enter-key.ts';
import { quickCashAmounts } from '../tender-entry.ts';

interface QuickCashProps {
  due: number;
  onChosen: (amount: number) => void;
}

/** The notes that people hand over, one tap each. */
export function QuickCash({ due, onChosen }: QuickCashProps) {
  return (
    <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1 }}>
      {quickCashAmounts(due).map((amount) => (
        <Button
          key={amount}
          variant="outlined"
          // Where Enter finishes the payment, it isn't for pressing this once more.
          onMouseDown={(event) => !hasKeyboardOnScreen() && event.preventDefault()}
          onClick={() => onChosen(amount)}
        >
          {amount === due ? 'Uang pas' : formatRupiah(amount)}
        </Button>
      ))}
    </Stack>
  );
}
