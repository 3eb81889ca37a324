import Box from '@mui/material/Box';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { dayLabel } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { drawerDayText } from '../drawer-day-text.ts';
import { type DrawerSummary, expectedCashInDrawer } from '../drawer-figures.ts';

interface CashDayTileProps {
  day: DrawerSummary;
  /** Tells outlets apart where a list holds several. */
  extraLabel?: string;
  onClick: () => void;
}

export function CashDayTile({ day, extraLabel, onClick }: CashDayTileProps) {
  const date = dayLabel(day.drawerDay);
  return (
    <ListItemButton
      disableGutters
      divider
      data-testid={`cash-day-${day.shift.number}`}
      onClick={onClick}
      sx={{ gap: 2 }}
    >
      <ListItemText
        primary={extraLabel ? `${date} · ${extraLabel}` : date}
        secondary={drawerDayText(day).join('\n')}
        slotProps={{ secondary: { sx: { whiteSpace: 'pre-line' } } }}
      />
      <Box sx={{ textAlign: 'right' }}>
        <Typography variant="caption" color="textSecondary">
          Sisa
        </Typography>
        <Typography sx={{ fontWeight: 700 }}>{formatRupiah(expectedCashInDrawer(day.summary))}</Typography>
      </Box>
    </ListItemButton>
  );
}
