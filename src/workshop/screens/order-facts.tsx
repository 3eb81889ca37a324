import Calendar from '@mui/icons-material/CalendarTodayOutlined';
import ChevronRight from '@mui/icons-material/ChevronRight';
import StampCard from '@mui/icons-material/ConfirmationNumberOutlined';
import NextService from '@mui/icons-material/EventRepeatOutlined';
import History from '@mui/icons-material/History';
import Note from '@mui/icons-material/NotesOutlined';
import Person from '@mui/icons-material/PersonOutlined';
import Claim from '@mui/icons-material/VerifiedUserOutlined';
import Box from '@mui/material/Box';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import type { ReactElement, ReactNode } from 'react';
import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import { formatDayMonthTime } from '../../core/dates.ts';
import { groupThousands } from '../../core/formats.ts';
import { VehicleIcon } from '../../core/screens/vehicle-type-picker.tsx';
import { washCardProgressText } from '../../core/stamp-progress.ts';
import { VehicleScreen } from '../../service_orders/screens/vehicle-screen.tsx';
import { serviceDueText } from '../../service_orders/service-due-text.ts';
import type { ServiceOrderView } from '../order-view.ts';

/** Who brought what, when, and why. */
export function OrderFacts({ order }: { order: ServiceOrderView }) {
  const { details, customerId, customerName, customerPhone, receivedAt, promisedAt, stampCard, claim, note } = order;
  const { vehicleId, vehicleType, complaint, odometer, nextService, freeService } = details;
  const { push } = useNavigator();
  const isNamed = !isWalkInCustomer(customerId);
  const due = nextService && serviceDueText(nextService.date, nextService.km);
  return (
    <Card variant="outlined">
      <Stack sx={{ gap: 1.25, p: 2 }}>
        <Fact icon={<Person />}>
          <span>{isNamed ? customerName : 'Pelanggan umum (tanpa nama)'}</span>
          {isNamed && order.money && <span>{customerPhone}</span>}
        </Fact>
        <Fact icon={<Calendar />}>
          <span>Masuk {formatDayMonthTime(receivedAt)}</span>
          {promisedAt !== null && order.canChange && (
            <Strong isAlarming={order.isOverdue}>Janji selesai {formatDayMonthTime(promisedAt)}</Strong>
          )}
        </Fact>
        {order.vehicleFacts.length > 0 && (
          <Fact id="order-details" icon={<VehicleIcon type={vehicleType ?? 'OTHER'} />}>
            {order.vehicleFacts.map(({ label, value }) => (
              <span key={label}>
                {label}: {isAboutWork(label) ? <Strong>{value}</Strong> : value}
              </span>
            ))}
          </Fact>
        )}
        {claim && (
          <Fact id="order-warranty-claim" icon={<Claim />}>
            <Strong>Klaim garansi{claim.saleNumber && ` dari nota ${claim.saleNumber}`}</Strong>
            <span>
              Keluhan: {complaint}
              {odometer !== null && ` · KM ${groupThousands(odometer)}`}
            </span>
            <span>Pekerjaan & part gratis</span>
          </Fact>
        )}
        {stampCard && (
          <Fact id="order-stamp" icon={<StampCard />}>
            Kartu cap: {washCardProgressText(stampCard)}
            {freeService && ' · kunjungan ini gratis'}
          </Fact>
        )}
        {(due || nextService?.advice) && (
          <Fact id="order-next-service" icon={<NextService />}>
            {due && <Strong>Servis berikutnya: {due}</Strong>}
            {nextService?.advice && <span>Saran mekanik: {nextService.advice}</span>}
          </Fact>
        )}
        {note && <Fact icon={<Note />}>{note}</Fact>}
      </Stack>
      {vehicleId && (
        <ListItemButton data-testid="order-vehicle" onClick={() => push(<VehicleScreen id={vehicleId} />)}>
          <ListItemIcon>
            <History />
          </ListItemIcon>
          <ListItemText primary="Riwayat kendaraan" />
          <ChevronRight />
        </ListItemButton>
      )}
    </Card>
  );
}

/** What mechanics look for among all that is known of a vehicle. */
const isAboutWork = (label: string): boolean => label === 'Keluhan' || label === 'Diagnosa';

const Strong = ({ isAlarming = false, children }: { isAlarming?: boolean; children: ReactNode }) => (
  <Box component="strong" sx={{ fontWeight: 600, color: isAlarming ? 'late.main' : undefined }}>
    {children}
  </Box>
);

interface FactProps {
  icon: ReactElement;
  id?: string;
  /** They stand side by side as far as they fit. */
  children: ReactNode;
}

const Fact = ({ icon, id, children }: FactProps) => (
  <Stack direction="row" data-testid={id} sx={{ gap: 1.5, color: 'text.secondary' }}>
    {icon}
    <Typography
      component="div"
      sx={{
        display: 'flex',
        flexWrap: 'wrap',
        columnGap: 2,
        minWidth: 0,
        color: 'text.primary',
        overflowWrap: 'anywhere',
        whiteSpace: 'pre-line',
      }}
    >
      {children}
    </Typography>
  </Stack>
);
