import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import Typography from '@mui/material/Typography';
import { Screen } from 'kovani_mobile_ui';
import { orderStatusOnScreen } from '../../core/order-statuses.ts';
import { call } from '../../screen_pieces/call.ts';
import { useReadByTheClock } from '../../screen_pieces/use-read.ts';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import type { BoardCard } from '../workshop-board.ts';
import { BoardColumns } from './board-columns.tsx';

/** Which vehicle stands on which lift. */
export function BayBoardScreen() {
  const groups = useReadByTheClock(call.workshop.groupOrdersByBay);
  return (
    <Screen title="Papan per lift" fixed>
      {groups && (
        <BoardColumns
          id="bay"
          cardHeight={110}
          columns={groups.map(({ name, cards }) => ({ key: name, title: name, cards }))}
        >
          {(card) => <BayCard card={card} />}
        </BoardColumns>
      )}
    </Screen>
  );
}

function BayCard({ card: { id, number, plate, status, daysIn, isOverdue } }: { card: BoardCard }) {
  const openOrder = useOpenOrder();
  return (
    <Card>
      <CardActionArea
        data-testid={`bay-card-${number}`}
        onClick={() => openOrder(id)}
        sx={{ p: 1.5, overflowWrap: 'anywhere' }}
      >
        <Typography component="h2" sx={{ fontSize: '1.5rem', fontWeight: 800, lineHeight: 1.2 }}>
          {plate}
        </Typography>
        <Typography>{orderStatusOnScreen(status)}</Typography>
        <Typography color="textSecondary">{daysIn === 0 ? 'Masuk hari ini' : `${daysIn} hari di bengkel`}</Typography>
        {isOverdue && <Typography sx={{ color: 'late.main', fontWeight: 700 }}>Terlambat</Typography>}
      </CardActionArea>
    </Card>
  );
}
