import Box from '@mui/material/Box';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { formatDayMonthTime } from '../../core/dates.ts';
import { groupThousands } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PointsHistoryRow } from '../loyalty/points-history.ts';
import { pointsKindLabel } from '../loyalty/points-texts.ts';

/** Answers a member who asks where the points have gone. */
export function PointsHistoryScreen({ customerId }: { customerId: string }) {
  const history = useRead(call.customers.pointsHistory, customerId);
  return (
    <ListScreen title={history ? `Riwayat poin · ${groupThousands(history.total)} poin` : 'Riwayat poin'}>
      <LongList rows={history?.bookings} idOf={({ id }) => id} empty="Belum ada riwayat poin">
        {(booking) => <BookingRow booking={booking} />}
      </LongList>
    </ListScreen>
  );
}

const BookingRow = ({ booking: { kind, at, note, points, balanceAfter } }: { booking: PointsHistoryRow }) => (
  <ListItem component="div" divider>
    <TextAndAmount
      amount={
        <>
          <Box sx={{ color: points < 0 ? 'error.main' : 'success.main' }}>
            {points > 0 && '+'}
            {groupThousands(points)}
          </Box>
          <Typography variant="body2" color="textSecondary">
            saldo {groupThousands(balanceAfter)}
          </Typography>
        </>
      }
    >
      <ListItemText
        primary={pointsKindLabel(kind)}
        secondary={[formatDayMonthTime(at), note].filter(Boolean).join(' · ')}
      />
    </TextAndAmount>
  </ListItem>
);
