import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { statusLabelsOnScreen } from '../../core/order-statuses.ts';
import { PaymentStatusBadge } from '../../pos/screens/order-payment-panel.tsx';
import { StatusChip, StatusLabel } from '../../screen_pieces/status-labels.tsx';
import { vehicleTypeLabel } from '../../service_orders/vehicles/vehicle-text.ts';
import type { ServiceOrderView } from '../order-view.ts';

/** Which vehicle it is, and where it stands: legible from a step away. */
export function OrderHeader({ order }: { order: ServiceOrderView }) {
  const { details, status, isOverdue, money, queueAhead } = order;
  const { queueNo, plate, vehicleType, brand, model } = details;
  return (
    <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 2, alignItems: 'flex-start' }}>
      {queueNo && (
        <Card data-testid="order-queue-no" sx={{ flexShrink: 0, px: 1.5, py: 1, textAlign: 'center' }}>
          <Typography variant="body2">Antrean</Typography>
          <Typography variant="h5" component="p" sx={{ fontWeight: 800 }}>
            {queueNo}
          </Typography>
        </Card>
      )}
      {/* Large letters have no room beside the number. */}
      <Stack sx={{ gap: 0.5, minWidth: 0, flex: '1 1 11rem' }}>
        <Typography variant="h5" component="p" sx={{ fontWeight: 700, lineHeight: 1.2 }}>
          {plate}
        </Typography>
        <Typography>{[vehicleTypeLabel(vehicleType), brand, model].filter(Boolean).join(' · ')}</Typography>
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 0.75 }}>
          <StatusChip status={status} labels={statusLabelsOnScreen} />
          {money && status !== 'CANCELLED' && <PaymentStatusBadge payment={money.payment} />}
          {isOverdue && (
            <StatusLabel tone="late" bold>
              Terlambat
            </StatusLabel>
          )}
        </Stack>
        {queueAhead !== null && (
          <Typography data-testid="order-queue-ahead">
            {queueAhead === 0 ? 'Berikutnya dikerjakan' : `${queueAhead} kendaraan di depan`}
          </Typography>
        )}
      </Stack>
    </Stack>
  );
}
