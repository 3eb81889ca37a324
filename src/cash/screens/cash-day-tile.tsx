import Box from '@mui/material/Box';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { dayLabel } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { Parts, TextAndAmount } from '../../screen_pieces/list-row.tsx';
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
    <ListItemButton divider data-testid={`cash-day-${day.shift.number}`} onClick={onClick}>
      <TextAndAmount
        amount={
          <>
            <Typography variant="caption" color="textSecondary">
              Sisa
            </Typography>
            <div>{formatRupiah(expectedCashInDrawer(day.summary))}</div>
          </>
        }
      >
        <ListItemText
          primary={extraLabel ? `${date} · ${extraLabel}` : date}
          secondary={drawerDayText(day).map((line) => (
            <Box key={line} component="span" sx={{ display: 'block' }}>
              <Parts text={line} />
            </Box>
          ))}
        />
      </TextAndAmount>
    </ListItemButton>
  );
}
