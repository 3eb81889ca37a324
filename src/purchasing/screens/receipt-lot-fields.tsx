import Event from '@mui/icons-material/EventOutlined';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { isoDatePlusDays } from '../../core/due-dates.ts';
import { nowIso } from '../../core/time.ts';
import { useDatePicker } from '../../screen_pieces/date-picker.tsx';
import type { GoodsReceiptFormLine } from '../goods-receipt-line.ts';

interface ReceiptLotFieldsProps {
  line: GoodsReceiptFormLine;
  index: number;
  onChange: (part: Partial<GoodsReceiptFormLine>) => void;
}

/** For goods that expire. */
export function ReceiptLotFields({ line: { lotNumber, lotExpiry }, index, onChange }: ReceiptLotFieldsProps) {
  const { pickDate } = useDatePicker();
  const pickLotExpiry = async () => {
    const year = new Date().getFullYear();
    const day = await pickDate({
      initial: lotExpiry ?? isoDatePlusDays(nowIso(), 180),
      first: `${year - 2}-01-01`,
      last: `${year + 10}-01-01`,
    });
    if (day) onChange({ lotExpiry: day });
  };
  return (
    <Stack direction="row" sx={{ flexWrap: 'wrap', gap: 1, p: 1 }}>
      <TextField
        label="No. lot"
        size="small"
        value={lotNumber}
        onChange={(event) => onChange({ lotNumber: event.target.value })}
        slotProps={{ htmlInput: { 'data-testid': `gr-lot-${index}`, autoComplete: 'off' } }}
        sx={{ width: 180 }}
      />
      <Button startIcon={<Event />} data-testid={`gr-exp-${index}`} onClick={pickLotExpiry}>
        Kedaluwarsa {lotExpiry}
      </Button>
    </Stack>
  );
}
