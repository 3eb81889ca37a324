/*
 * Shows the number of lifts with a button on each side, and reports the new total to the parent,
 * which holds the count.
 */
import Add from '@mui/icons-material/Add';
import Remove from '@mui/icons-material/Remove';
import IconButton from '@mui/material/IconButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';

interface LiftCountProps {
  count: number;
  onChange: (count: number) => void;
}

/**
 * The disabled buttons keep the count from 0 to 50: at 49 one more is possible, at 50 it is not.
 */
export const LiftCount = ({ count, onChange }: LiftCountProps) => (
  <Stack direction="row" data-testid="opt-bays" sx={{ alignItems: 'center' }}>
    <ListItemText
      primary="Jumlah lift / tempat kerja"
      secondary={count === 0 ? 'Tidak memakai lift' : `${count} lift`}
      sx={{ my: 0 }}
    />
    <IconButton aria-label="Kurangi" disabled={count < 1} onClick={() => onChange(count - 1)}>
      <Remove />
    </IconButton>
    <IconButton aria-label="Tambah" disabled={count > 49} onClick={() => onChange(count + 1)}>
      <Add />
    </IconButton>
  </Stack>
);
