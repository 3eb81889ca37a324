import Add from '@mui/icons-material/Add';
import Finding from '@mui/icons-material/TroubleshootOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { useMayCall } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { EstimateTotals } from '../estimate-totals.ts';
import type { EstimateLine } from '../order-estimate.ts';
import type { ServiceOrderView } from '../order-view.ts';
import type { PickedLine } from '../picked-line.ts';
import { AddServicePartScreen } from './add-service-part-screen.tsx';
import { EstimateQuestionCard } from './estimate-question-card.tsx';
import { FindingDialog } from './finding-dialog.tsx';
import { OrderLineItem } from './order-line-item.tsx';
import { useLineActions } from './use-line-actions.tsx';

/** What is done and built in, what it costs, and what the customer says about it. */
export function OrderEstimatePanel({ order }: { order: ServiceOrderView }) {
  const { lines, totals, isEstimate, question } = order.estimate;
  const openLineActions = useLineActions(order);
  return (
    <Stack sx={{ gap: 1.5 }}>
      <Card>
        <Typography component="h2" sx={{ px: 2, pt: 2, fontWeight: 700 }}>
          {totals ? 'Estimasi jasa & part' : 'Pekerjaan'}
        </Typography>
        {lines.length === 0 && (
          <Typography color="textSecondary" sx={{ px: 2, pt: 1 }}>
            Belum ada jasa / part.
          </Typography>
        )}
        <LineGroup title="JASA" lines={lines.filter(({ isPart }) => !isPart)} onOpen={openLineActions} />
        <LineGroup title="PART" lines={lines.filter(({ isPart }) => isPart)} onOpen={openLineActions} />
        {totals && lines.length > 0 && <Totals totals={totals} label={isEstimate ? 'Estimasi' : 'Total'} />}
        <EstimateButtons order={order} />
      </Card>
      {question && <EstimateQuestionCard orderId={order.id} question={question} />}
    </Stack>
  );
}

interface LineGroupProps {
  title: string;
  lines: readonly EstimateLine[];
  onOpen: (line: EstimateLine) => void;
}

const LineGroup = ({ title, lines, onOpen }: LineGroupProps) =>
  lines.length > 0 && (
    <Box component="section" aria-label={title}>
      <Typography component="h3" variant="body2" sx={{ px: 2, pt: 1.5, fontWeight: 700 }}>
        {title}
      </Typography>
      <RowList>
        {lines.map((line) => (
          <OrderLineItem key={line.line.id} row={line} onClick={line.actions.length > 0 ? () => onOpen(line) : null} />
        ))}
      </RowList>
    </Box>
  );

const Totals = ({ totals, label }: { totals: EstimateTotals; label: string }) => (
  <Box sx={{ px: 2, pt: 1 }}>
    <AmountRow label="Total jasa" value={formatRupiah(totals.work)} />
    <AmountRow label="Total part" value={formatRupiah(totals.parts)} />
    {totals.differences.map((difference) => (
      <AmountRow key={difference.label} label={difference.label} value={formatRupiah(difference.amount)} />
    ))}
    <div data-testid="wo-total">
      <AmountRow label={label} value={formatRupiah(totals.total)} strong />
    </div>
  </Box>
);

function EstimateButtons({ order: { id, details, estimate } }: { order: ServiceOrderView }) {
  const { push, showDialog } = useNavigator();
  const mayPick = useMayCall()(call.workshop.loadLinePicker);
  const add = useAction(async () => {
    const picked = await push<PickedLine[]>(<AddServicePartScreen vehicleType={details.vehicleType} />);
    if (picked) await call.serviceOrders.changeOrderLines(id, { add: picked.map(({ line }) => line) });
  });
  return (
    <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1, p: 2, '& > *': { flexGrow: 1 } }}>
      {estimate.canChange && mayPick && (
        <Button variant="outlined" startIcon={<Add />} data-testid="wo-add-line" onClick={() => add.run()}>
          Tambah jasa / part
        </Button>
      )}
      {estimate.canNoteFinding && (
        <Button
          variant="outlined"
          startIcon={<Finding />}
          data-testid="wo-finding"
          onClick={() => showDialog(<FindingDialog orderId={id} />)}
        >
          Catat temuan
        </Button>
      )}
    </Stack>
  );
}
