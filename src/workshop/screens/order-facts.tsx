import Calendar from '@mui/icons-material/CalendarTodayOutlined';
import ChevronRight from '@mui/icons-material/ChevronRight';
import StampCard from '@mui/icons-material/ConfirmationNumberOutlined';
import Edit from '@mui/icons-material/EditOutlined';
import NextService from '@mui/icons-material/EventRepeatOutlined';
import History from '@mui/icons-material/History';
import Note from '@mui/icons-material/NotesOutlined';
import Person from '@mui/icons-material/PersonOutlined';
import Claim from '@mui/icons-material/VerifiedUserOutlined';
import Box from '@mui/material/Box';
import ButtonBase from '@mui/material/ButtonBase';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { largeLetters, useNavigator } from 'kovani_mobile_ui';
import type { ReactElement, ReactNode } from 'react';
import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import { formatDayMonthTime } from '../../core/dates.ts';
import { groupThousands } from '../../core/formats.ts';
import { washCardProgressText } from '../../core/stamp-progress.ts';
import { formatNumericDate } from '../../printing/receipt-lines.ts';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import { VehicleIcon } from '../../screen_pieces/vehicle-type-picker.tsx';
import { useOrderCustomer } from '../../service_orders/screens/use-order-customer.tsx';
import { VehicleScreen } from '../../service_orders/screens/vehicle-screen.tsx';
import { serviceDueText } from '../../service_orders/service-due-text.ts';
import type { ServiceOrderView } from '../order-view.ts';
import { OrderDetailsDialog } from './order-details-dialog.tsx';
import { PromisedTimeDialog } from './promised-time-dialog.tsx';

/** Who brought what, when, and why. */
export function OrderFacts({ order }: { order: ServiceOrderView }) {
  const { id, details, customerId, customerName, customerPhone, receivedAt, promisedAt, stampCard, claim, note } =
    order;
  const { vehicleId, vehicleType, complaint, odometer, nextService, freeService } = details;
  const { push, showDialog } = useNavigator();
  const isNamed = !isWalkInCustomer(customerId);
  const name = useOrderCustomer(id);
  const change = useAction(async () => {
    const lastKm = vehicleId === null ? null : await call.workshop.lastOdometer(vehicleId, id);
    await showDialog(<OrderDetailsDialog order={order} lastKm={lastKm} />);
  });
  const promise = useAction((at: string) => call.workshop.changeWorkshopDetails(id, { promisedAt: at }));
  const changePromise = async () => {
    const chosen = await showDialog<string>(<PromisedTimeDialog promisedAt={promisedAt} />);
    if (chosen !== undefined) await promise.run(chosen);
  };
  const due = nextService && serviceDueText(nextService.date, nextService.km);
  return (
    <Card>
      <Stack sx={{ gap: 1.25, p: 2 }}>
        <Fact id="order-customer" icon={<Person />} onChange={order.canChange && name ? () => name.run() : null}>
          <span>{isNamed ? customerName : 'Pelanggan umum (tanpa nama)'}</span>
          {isNamed && order.money && <span>{customerPhone}</span>}
        </Fact>
        <Fact id="order-dates" icon={<Calendar />} onChange={order.canChange ? changePromise : null}>
          <span>Masuk {formatDayMonthTime(receivedAt)}</span>
          {promisedAt !== null && order.canChange && (
            <Strong isAlarming={order.isOverdue}>Janji selesai {formatDayMonthTime(promisedAt)}</Strong>
          )}
          {order.partAfterPromise && (
            <Box component="span" sx={{ width: '100%', color: 'warning.main', fontWeight: 600 }}>
              Part baru datang {formatNumericDate(order.partAfterPromise)}: ubah janji
            </Box>
          )}
          {promisedAt === null && order.canChange && <span>Janji selesai: belum ada</span>}
        </Fact>
        {order.vehicleFacts.length > 0 && (
          <Fact
            id="order-details"
            icon={<VehicleIcon type={vehicleType ?? 'OTHER'} />}
            onChange={order.canChange ? () => change.run() : null}
          >
            {order.vehicleFacts.map(({ label, value }) => (
              <Box key={label} component="span" sx={isAboutWork(label) ? { width: '100%' } : undefined}>
                {label}: {isAboutWork(label) ? <Strong>{value}</Strong> : value}
              </Box>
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
            <span>Yang diklaim gratis, tambahan dibayar</span>
          </Fact>
        )}
        {stampCard && (
          <Fact id="order-stamp" icon={<StampCard />}>
            Kartu cap: {washCardProgressText(stampCard)}
            {freeService
              ? ' · kunjungan ini gratis'
              : stampCard.isUnused && ' · servis gratis berlaku di kunjungan berikutnya'}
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

/** What mechanics look for among all that is known of a vehicle: it has a line of its own. */
const isAboutWork = (label: string): boolean => label === 'Keluhan' || label === 'Diagnosa';

const Strong = ({ isAlarming = false, children }: { isAlarming?: boolean; children: ReactNode }) => (
  <Box component="strong" sx={{ fontWeight: 600, color: isAlarming ? 'late.main' : undefined }}>
    {children}
  </Box>
);

interface FactProps {
  icon: ReactElement;
  id?: string;
  /** Null for those who may not change it; left out where nobody does. */
  onChange?: (() => void) | null;
  /** They stand side by side as far as they fit. */
  children: ReactNode;
}

const Fact = ({ icon, id, onChange = null, children }: FactProps) => (
  <Box
    data-testid={id}
    {...(onChange && { component: ButtonBase, onClick: onChange })}
    sx={{
      display: 'grid',
      gridTemplateColumns: 'auto minmax(0, 1fr) auto',
      gap: 1.5,
      minHeight: onChange ? 48 : 0,
      color: 'text.secondary',
      alignItems: 'start',
      textAlign: 'start',
      // Both icons stand before the text.
      [largeLetters]: { gridTemplateColumns: 'auto minmax(0, 1fr)', '& > div': { gridRow: 'span 2' } },
    }}
  >
    {icon}
    <Typography
      component="div"
      sx={{
        display: 'flex',
        flexWrap: 'wrap',
        columnGap: 2,
        color: 'text.primary',
        overflowWrap: 'anywhere',
        whiteSpace: 'pre-line',
      }}
    >
      {children}
    </Typography>
    {onChange && <Edit color="action" />}
  </Box>
);
