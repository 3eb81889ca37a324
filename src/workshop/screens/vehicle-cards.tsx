import ChevronRight from '@mui/icons-material/ChevronRight';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';
import { formatDayMonthTime } from '../../core/dates.ts';
import { groupThousands } from '../../core/formats.ts';
import { Parts, TextAndAmount } from '../../core/screens/list-row.tsx';
import { WashCardBadge } from '../../core/screens/status-labels.tsx';
import { VehicleIcon } from '../../core/screens/vehicle-type-picker.tsx';
import { orderStatusOnScreen } from '../../service_orders/order-statuses.ts';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import { serviceDueText } from '../../service_orders/service-due-text.ts';
import type { VehicleHistory } from '../../service_orders/vehicles/vehicle-history.ts';
import { vehicleDescription } from '../../service_orders/vehicles/vehicle-text.ts';
import type { VehicleWorkshopHistory } from '../vehicle-workshop-history.ts';

interface VehicleSummaryCardProps {
  /** With the last few visits. */
  recent: VehicleHistory;
  /** What can be done about it. */
  action: ReactNode;
}

/** Which vehicle it is, and whose. */
export function VehicleSummaryCard({ recent, action }: VehicleSummaryCardProps) {
  const { vehicle, owner, washCard } = recent;
  return (
    <Card data-testid="vehicle-summary">
      <Stack direction="row" sx={{ p: 1.5, gap: 1.5, alignItems: 'center' }}>
        <VehicleIcon type={vehicle.type} color="secondary" sx={{ fontSize: 36 }} />
        <TextAndAmount amount={action}>
          <Typography sx={{ fontWeight: 700 }}>{vehicle.plate}</Typography>
          <Typography>{vehicleDescription(vehicle)}</Typography>
          <Typography>
            <Parts
              text={
                owner
                  ? ['Pemilik: '.concat(owner.name), owner.phone].filter(Boolean).join(' · ')
                  : 'Pemilik belum diisi'
              }
            />
          </Typography>
          <Typography variant="body2" color="secondary">
            {visitsText(recent)}
          </Typography>
          {washCard.stamps > 0 && <WashCardBadge state={washCard} />}
        </TextAndAmount>
      </Stack>
    </Card>
  );
}

function visitsText({ visits, visitCount }: VehicleHistory): string {
  const last = visits.find(({ status }) => status !== 'CANCELLED');
  if (!last) return 'Belum pernah diservis di sini';
  const services = last.services && ` (${last.services})`;
  return `${visitCount}× datang · terakhir ${formatDayMonthTime(last.receivedAt)}${services}`;
}

/** Before a second order begins: work and payment may belong to this one. */
export function OpenOrderCard({ order }: { order: VehicleWorkshopHistory['openOrders'][number] }) {
  const { id, number, status } = order;
  const openOrder = useOpenOrder();
  return (
    <Card variant="outlined" sx={{ borderColor: 'warning.main' }}>
      <ListItemButton data-testid={`open-order-${number}`} onClick={() => openOrder(id)}>
        <ListItemText
          primary="Order kendaraan ini masih terbuka"
          secondary={`${number} · ${orderStatusOnScreen(status)}`}
          slotProps={{ primary: { sx: { fontWeight: 700 } } }}
        />
        <ChevronRight />
      </ListItemButton>
    </Card>
  );
}

/** What was done last time, what is due, and what the customer may say yes to today. */
export function WorkshopHistoryCard({ history }: { history: VehicleWorkshopHistory }) {
  const { lastVisit, lastKm, nextService, advice, declined, washCount } = history;
  const due = serviceDueText(nextService.date, nextService.km);
  const isKnown = lastVisit || lastKm !== null || due || advice || declined.length > 0 || washCount > 0;
  if (!isKnown) return null;
  return (
    <Card data-testid="workshop-history" sx={{ p: 1.5 }}>
      <Typography sx={{ fontWeight: 700 }}>Riwayat bengkel</Typography>
      {lastVisit && (
        <Typography>
          Servis terakhir {formatDayMonthTime(lastVisit.at)} ({lastVisit.number})
          {lastVisit.services && `: ${lastVisit.services}`}
        </Typography>
      )}
      {lastKm !== null && <Typography sx={{ fontWeight: 600 }}>KM terakhir {groupThousands(lastKm)} km</Typography>}
      {due && <Typography>Servis berikutnya: {due}</Typography>}
      {advice && <Typography>Saran mekanik: {advice}</Typography>}
      {declined.slice(0, 5).map(({ lineId, description, at }) => (
        <Typography key={lineId} color="warning" data-testid={`declined-${description}`}>
          {description} — ditolak {formatDayMonthTime(at)}
        </Typography>
      ))}
      {washCount > 0 && <Typography>Dicuci {washCount}× di sini</Typography>}
      {declined.length > 0 && (
        <Typography variant="body2" color="textSecondary">
          Tawarkan lagi pekerjaan yang dulu ditolak.
        </Typography>
      )}
    </Card>
  );
}
