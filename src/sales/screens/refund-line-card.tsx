/*
 * Draws one line of a sale with the buttons that set how much of it is returned. The card keeps no
 * state: it reads the choice from its props and reports changes as parts of a ReturnLine, which
 * the parent has to merge and pass back.
 */
import Add from '@mui/icons-material/Add';
import Remove from '@mui/icons-material/Remove';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import type { RefundFormLine } from '../refund-form.ts';
import { refundQtyText, refundStepMilli } from '../refund-quantity.ts';
import type { ReturnLine } from '../sale-return-check.ts';

interface RefundLineCardProps {
  line: RefundFormLine;
  chosen: ReturnLine;
  /**
   * Gets only the fields that changed, so the receiver must keep the others.
   */
  onChange: (part: Partial<ReturnLine>) => void;
}

/** A line of the sale, and how much of it comes back. */
export function RefundLineCard({ line, chosen, onChange }: RefundLineCardProps) {
  const { name, boughtMilli, leftMilli, canRestock } = line;
  const { qtyMilli, restock } = chosen;
  const step = refundStepMilli(line);
  // Keeps the quantity between 0 and what is left. With 2500 left and a step of 1000, adding to
  // 2000 asks for 3000 and gives 2500; taking away then gives 1500, 500 and at last 0 instead of
  // -500.
  const choose = (wanted: number) => onChange({ qtyMilli: Math.max(0, Math.min(wanted, leftMilli)) });
  // With nothing left both step buttons are disabled, so the line stays at 0. The restock switch
  // shows only above 0, but going back to 0 does not reset it, since only the quantity is
  // reported.
  return (
    <Card sx={{ px: 1.5, py: 0.5 }}>
      <Stack direction="row" sx={{ alignItems: 'center', flexWrap: 'wrap', justifyContent: 'flex-end' }}>
        <ListItemText
          sx={{ flex: '1 1 9rem', minWidth: 0 }}
          primary={name}
          secondary={
            leftMilli > 0
              ? `Dibeli ${refundQtyText(line, boughtMilli)} · bisa diretur ${refundQtyText(line, leftMilli)}`
              : 'Sudah diretur semua'
          }
        />
        <IconButton aria-label="Kurangi" disabled={qtyMilli === 0} onClick={() => choose(qtyMilli - step)}>
          <Remove />
        </IconButton>
        <Typography sx={{ minWidth: 48, textAlign: 'center', fontWeight: 700, whiteSpace: 'nowrap' }}>
          {qtyMilli === 0 ? '0' : refundQtyText(line, qtyMilli)}
        </Typography>
        <IconButton aria-label="Tambah" disabled={qtyMilli >= leftMilli} onClick={() => choose(qtyMilli + step)}>
          <Add />
        </IconButton>
      </Stack>
      {qtyMilli > 0 && (
        <Stack direction="row" sx={{ justifyContent: 'space-between' }}>
          {canRestock && (
            <SwitchRow
              label="Kembali ke stok"
              checked={restock}
              onChange={(isRestocked) => onChange({ restock: isRestocked })}
            />
          )}
          {qtyMilli < leftMilli && <Button onClick={() => choose(leftMilli)}>Semua</Button>}
        </Stack>
      )}
    </Card>
  );
}
