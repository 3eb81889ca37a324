import Add from '@mui/icons-material/Add';
import Remove from '@mui/icons-material/Remove';
import Box from '@mui/material/Box';
import IconButton from '@mui/material/IconButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { memo } from 'react';
import { formatQtyMilli, formatQtyWithUnit } from '../../core/formats.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { TextAndAmount } from '../../screen_pieces/list-row.tsx';
import type { StockOpnameLine } from '../opname-records.ts';
import { isBroken } from '../whole-units.ts';
import {
  countOf,
  countText,
  expectedMilli,
  inWorkText,
  type OpnameEdit,
  steppedCount,
  typedCount,
} from './opname-edits.ts';

interface OpnameLineCardProps {
  line: StockOpnameLine;
  edit: OpnameEdit;
  /** What is typed next is its count. */
  isScanned: boolean;
  /** Left out for who may only read. */
  onEdit?: (lineId: string, part: OpnameEdit) => void;
}

/** What there should be of some goods, and what was found. Typing draws only the card that it changes. */
export const OpnameLineCard = memo(({ line, edit, isScanned, onEdit }: OpnameLineCardProps) => {
  const { name, unitCode, currentMilli, inWorkMilli, reason } = line;
  const systemMilli = expectedMilli(line, edit);
  const isMoved = onEdit !== undefined && currentMilli !== systemMilli;
  return (
    <Stack sx={{ px: 2, py: 1, gap: 1, borderBottom: 1, borderColor: 'divider' }}>
      <TextAndAmount amount={<CountResult line={line} edit={edit} isRead={!onEdit} />}>
        <ListItemText
          primary={name}
          secondary={`Jumlah di sistem: ${formatQtyWithUnit(systemMilli, unitCode)}${isMoved ? ` · stok sekarang ${formatQtyMilli(currentMilli)}` : ''}`}
        />
      </TextAndAmount>
      {onEdit && inWorkMilli > 0 && <Typography variant="body2">{inWorkText(inWorkMilli)}</Typography>}
      {onEdit && <CountFields line={line} edit={edit} isScanned={isScanned} onEdit={onEdit} />}
      {!onEdit && reason && <Typography variant="body2">Alasan: {reason}</Typography>}
    </Stack>
  );
});

const focus = (field: HTMLInputElement | null) => field?.focus();

function CountFields({ line, edit, isScanned, onEdit }: Required<OpnameLineCardProps>) {
  const { id, unitCode, isFractional } = line;
  const text = countText(line, edit);
  const countedMilli = countOf(line, edit);
  const isWrong = countedMilli === null ? text.trim() !== '' : isBroken(!isFractional, countedMilli);
  const reason = edit.reason ?? line.reason ?? '';
  const type = (count: string) => onEdit(id, typedCount(line, count));
  const step = (direction: 1 | -1) => type(steppedCount(line, edit, direction));
  return (
    <>
      {/* The keys of a keyboard go from count to count. */}
      <Stack direction="row" sx={{ alignItems: 'center', gap: 1, maxWidth: 360 }}>
        <IconButton edge="start" aria-label="Kurangi" tabIndex={-1} onClick={() => step(-1)}>
          <Remove />
        </IconButton>
        <DecimalField
          label="Jumlah dihitung"
          size="small"
          unit={unitCode}
          inputRef={isScanned ? focus : undefined}
          value={text}
          error={isWrong}
          onChange={(event) => type(event.target.value)}
        />
        <IconButton edge="end" aria-label="Tambah" tabIndex={-1} onClick={() => step(1)}>
          <Add />
        </IconButton>
      </Stack>
      {((countedMilli !== null && countedMilli !== expectedMilli(line, edit)) || reason !== '') && (
        <TextField
          label="Alasan selisih (opsional)"
          placeholder="mis. rusak, hilang, salah hitung sebelumnya"
          multiline
          size="small"
          value={reason}
          onChange={(event) => onEdit(id, { reason: event.target.value })}
          slotProps={{ htmlInput: { autoCapitalize: 'sentences', tabIndex: -1 } }}
        />
      )}
    </>
  );
}

interface CountResultProps {
  line: StockOpnameLine;
  edit: OpnameEdit;
  /** Also says what was counted, where no field does. */
  isRead: boolean;
}

function CountResult({ line, edit, isRead }: CountResultProps) {
  const { unitCode } = line;
  const countedMilli = countOf(line, edit);
  if (countedMilli === null) return <Box sx={{ color: 'text.secondary' }}>Belum dihitung</Box>;
  const difference = countedMilli - expectedMilli(line, edit);
  const counted = isRead && `Dihitung ${formatQtyWithUnit(countedMilli, unitCode)} · `;
  if (difference === 0) return <Box sx={{ color: 'text.secondary' }}>{counted}Sesuai</Box>;
  return (
    <Box sx={{ color: difference < 0 ? 'error.main' : 'success.main', whiteSpace: 'normal' }}>
      {counted}Selisih {difference > 0 && '+'}
      {formatQtyWithUnit(difference, unitCode)}
    </Box>
  );
}
