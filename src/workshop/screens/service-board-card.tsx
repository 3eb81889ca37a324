import Build from '@mui/icons-material/BuildOutlined';
import CheckCircle from '@mui/icons-material/CheckCircleOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { clampLines } from 'kovani_mobile_ui';
import { type OrderStatus, orderStatusOnScreen } from '../../core/order-statuses.ts';
import { Parts, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { StatusLabel } from '../../screen_pieces/status-labels.tsx';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import { boardTimeText, nextBoardStatus, openQuestionsText, promiseText } from '../board-card-text.ts';
import type { BoardCard } from '../workshop-board.ts';

interface ServiceBoardCardProps {
  card: BoardCard;
  /** Null while another job is on its way. */
  onAdvance: ((next: OrderStatus) => void) | null;
}

/** A job on the board. Plate and queue number can be read from across the workshop. */
export function ServiceBoardCard({ card, onAdvance }: ServiceBoardCardProps) {
  const { id, plate, brand, model, status, queueNo, isOverdue, complaint, lineSummary, staffNames, answer } = card;
  const openOrder = useOpenOrder();
  const next = nextBoardStatus(card);
  const questions = openQuestionsText(card);
  return (
    <Card data-testid={`board-card-${plate}`} sx={isOverdue ? { border: 2, borderColor: 'late.main' } : undefined}>
      <CardActionArea
        onClick={() => openOrder(id)}
        sx={{
          display: 'flex',
          flexDirection: 'column',
          alignItems: 'stretch',
          p: 1.5,
          gap: 0.5,
          overflowWrap: 'anywhere',
        }}
      >
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
          {queueNo && (
            <Typography
              sx={{ px: 1, borderRadius: 1, bgcolor: 'action.selected', fontSize: '1.5rem', fontWeight: 800 }}
            >
              {queueNo}
            </Typography>
          )}
          <Typography
            component="h2"
            sx={{ flexGrow: 1, fontSize: { xs: '1.5rem', md: '1.75rem' }, fontWeight: 700, lineHeight: 1.2 }}
          >
            {plate}
          </Typography>
          {isOverdue && (
            <StatusLabel tone="late" bold>
              Terlambat
            </StatusLabel>
          )}
        </Stack>
        <Typography sx={clampLines(2)}>
          {[brand, model, orderStatusOnScreen(status)].filter(Boolean).join(' · ')}
        </Typography>
        <Typography sx={clampLines(4)}>{complaint}</Typography>
        {lineSummary && (
          <Typography color="textSecondary" sx={clampLines(4)}>
            {withWholeQuantities(lineSummary)}
          </Typography>
        )}
        {staffNames.length > 0 && <Typography>Mekanik: {staffNames.join(', ')}</Typography>}
        {answer && <Typography sx={{ color: 'success.main', fontWeight: 600 }}>{answer}</Typography>}
        {questions && <Typography sx={{ color: 'warning.main', fontWeight: 600 }}>{questions}</Typography>}
        <Typography variant="body2" color="textSecondary">
          <Parts text={boardTimeText(card)} alert={isOverdue && promiseText(card)} />
        </Typography>
      </CardActionArea>
      {next && (
        <Button
          fullWidth
          // Filled, a column of them would outshine what is late.
          variant="text"
          startIcon={next === 'READY' ? <CheckCircle /> : <Build />}
          data-testid={`board-next-${plate}`}
          disabled={onAdvance === null}
          onClick={() => onAdvance?.(next)}
          sx={{
            minHeight: 56,
            borderRadius: 0,
            bgcolor: 'action.hover',
            fontSize: '1.125rem',
            fontWeight: 700,
            // It is over before anybody could read why a whole board has gone grey.
            '&.Mui-disabled': { color: 'text.primary' },
          }}
        >
          {nextStepLabel(card, next)}
        </Button>
      )}
    </Card>
  );
}

function nextStepLabel({ status }: BoardCard, next: OrderStatus): string {
  if (next === 'READY') return 'Selesai, siap diambil';
  // It stands ready, and its new work is asked for above.
  return status === 'READY' ? 'Jawab' : 'Mulai kerjakan';
}
