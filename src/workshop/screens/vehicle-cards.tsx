import ChevronRight from '@mui/icons-material/ChevronRight';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';
import { formatDayMonthTime } from '../../core/dates.ts';
import { groupThousands } from '../../core/formats.ts';
import { orderStatusOnScreen } from '../../core/order-statuses.ts';
import { Parts, TextAndAmount, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { WashCardBadge } from '../../screen_pieces/status-labels.tsx';
import { VehicleIcon } from '../../screen_pieces/vehicle-type-picker.tsx';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import { serviceDueText } from '../../service_orders/service-due-text.ts';
import { vehicleDescription } from '../../service_orders/vehicles/vehicle-text.ts';
import type { KnownVehicle } from '../plate-lookup.ts';
import type { VehicleWorkshopHistory } from '../vehicle-workshop-history.ts';

interface VehicleSummaryCardProps {
  known: KnownVehicle;
  /** What can be done about it. */
  action: ReactNode;
  /** Work that is under warranty is broken again. */
  onClaim: () => void;
}

/** Which vehicle it is and whose, what was done last, what is due, and what the customer may say yes to today. */
export function VehicleSummaryCard({ known, action, onClaim }: VehicleSummaryCardProps) {
  const { vehicle, recent, history } = known;
  const { owner, washCard } = recent;
  const { lastKm, nextService, advice, warranties, declined, washCount } = history;
  const due = serviceDueText(nextService.date, nextService.km);
  return (
    <Card data-testid="vehicle-summary" sx={{ p: 1.5, pt: 0.5 }}>
      <Stack direction="row" sx={{ gap: 1.5, alignItems: 'center' }}>
        <VehicleIcon type={vehicle.type} color="secondary" />
        <TextAndAmount amount={action}>
          <Typography sx={{ fontWeight: 700 }}>{vehicle.plate}</Typography>
        </TextAndAmount>
      </Stack>
      <Typography>
        <Parts text={vehicleDescription(vehicle)} />
      </Typography>
      <Typography>
        <Parts
          text={
            owner ? ['Pemilik: '.concat(owner.name), owner.phone].filter(Boolean).join(' · ') : 'Pemilik belum diisi'
          }
        />
      </Typography>
      <Typography variant="body2" color="secondary">
        {withWholeQuantities(visitsText(known))}
      </Typography>
      {washCard.stamps > 0 && <WashCardBadge state={washCard} />}
      {/* Otherwise the field for today's reading says so. */}
      {vehicle.odometer === null && lastKm !== null && (
        <Typography variant="body2">KM terakhir {groupThousands(lastKm)} km</Typography>
      )}
      {due && <Typography variant="body2">Servis berikutnya: {due}</Typography>}
      {advice && <Typography variant="body2">Saran mekanik: {advice}</Typography>}
      {warranties.slice(0, 2).map(({ orderId, work, until }) => (
        <ListItemButton
          key={orderId + until}
          data-testid="vehicle-warranty"
          onClick={onClaim}
          sx={{ mx: -1.5, px: 1.5 }}
        >
          <ListItemText
            primary={`Masih garansi: ${work} s.d. ${until}`}
            secondary="Rusak lagi? Ketuk untuk klaim garansi"
            slotProps={{ primary: { sx: { fontWeight: 700 } } }}
          />
          <ChevronRight />
        </ListItemButton>
      ))}
      {declined.slice(0, 5).map(({ lineId, description, at, reason }) => (
        <Typography key={lineId} color="warning" data-testid={`declined-${description}`}>
          {description} — ditolak {formatDayMonthTime(at)}
          {reason && ` (${reason})`}
        </Typography>
      ))}
      {declined.length > 0 && (
        <Typography variant="body2" color="textSecondary">
          Tawarkan lagi pekerjaan yang dulu ditolak.
        </Typography>
      )}
      {washCount > 0 && <Typography variant="body2">Dicuci {washCount}× di sini</Typography>}
    </Card>
  );
}

function visitsText({ recent: { visits, visitCount }, history: { lastVisit } }: KnownVehicle): string {
  const newest = visits.find(({ status }) => status !== 'CANCELLED');
  const last = lastVisit ?? (newest && { at: newest.receivedAt, services: newest.services });
  if (!last) return 'Belum pernah diservis di sini';
  return `${visitCount}× datang · terakhir ${formatDayMonthTime(last.at)}${last.services && ` (${last.services})`}`;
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
