import Note from '@mui/icons-material/NotesOutlined';
import Person from '@mui/icons-material/PersonOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { AmountRow, largeLetters, MaxWidthContainer, SectionHeader } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { statusLabelsOnScreen } from '../../core/order-statuses.ts';
import { Parts, RowList, TextAndAmount, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { StatusChip, WashCardBadge } from '../../screen_pieces/status-labels.tsx';
import { VehicleIcon } from '../../screen_pieces/vehicle-type-picker.tsx';
import type { VehicleHistory, VehicleVisit } from '../vehicles/vehicle-history.ts';
import { vehicleDescription } from '../vehicles/vehicle-text.ts';
import { useOpenOrder } from './open-order.tsx';

interface VehicleContentsProps {
  history: VehicleHistory;
  /** Null for those who may not. */
  onChangeOwner: (() => void) | null;
}

export function VehicleContents({ history, onChangeOwner }: VehicleContentsProps) {
  const { vehicle, owner, washCard, visits, visitCount, pickedUpCount, totalPaid } = history;
  const openOrder = useOpenOrder();
  return (
    <MaxWidthContainer maxWidth={840}>
      <List disablePadding sx={{ mb: 1.5 }}>
        <ListItem>
          <ListItemIcon sx={{ minWidth: 56 }}>
            <VehicleIcon type={vehicle.type} color="secondary" sx={{ fontSize: 40 }} />
          </ListItemIcon>
          <ListItemText
            primary={vehicle.plate}
            secondary={vehicleDescription(vehicle)}
            slotProps={{ primary: { sx: { fontSize: '1.25rem', fontWeight: 700 } } }}
          />
        </ListItem>
        {vehicle.note && (
          <ListItem>
            <ListItemIcon>
              <Note />
            </ListItemIcon>
            <ListItemText primary={vehicle.note} sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }} />
          </ListItem>
        )}
        <ListItem
          data-testid="vehicle-owner"
          sx={{ [largeLetters]: { flexWrap: 'wrap', '& > button': { ml: 'auto' } } }}
        >
          <ListItemIcon>
            <Person />
          </ListItemIcon>
          <ListItemText
            primary={owner?.name ?? 'Pemilik belum diisi'}
            secondary={owner?.phone}
            sx={{ [largeLetters]: { flexBasis: '70%' } }}
          />
          {onChangeOwner && <Button onClick={onChangeOwner}>Ganti</Button>}
        </ListItem>
      </List>
      {washCard.needed > 0 && <WashCardBadge state={washCard} />}
      <Card sx={{ px: 2, py: 1 }}>
        <AmountRow label="Datang" value={`${visitCount}×`} />
        <AmountRow label="Sudah diambil" value={`${pickedUpCount}×`} />
        {totalPaid !== null && <AmountRow label="Total belanja" value={formatRupiah(totalPaid)} strong />}
      </Card>
      <SectionHeader title="Riwayat servis" />
      <RowList>
        {visits.length === 0 && (
          <ListItem component="div">
            <ListItemText primary="Belum ada riwayat" />
          </ListItem>
        )}
        {visits.map((visit) => (
          <VisitRow key={visit.id} visit={visit} ownerName={owner?.name} onClick={() => openOrder(visit.id)} />
        ))}
      </RowList>
    </MaxWidthContainer>
  );
}

interface VisitRowProps {
  visit: VehicleVisit;
  ownerName: string | undefined;
  onClick: () => void;
}

const VisitRow = ({ visit, ownerName, onClick }: VisitRowProps) => (
  <ListItemButton divider data-testid={`vehicle-visit-${visit.number}`} onClick={onClick}>
    <TextAndAmount
      amount={
        <>
          {visit.total !== null && formatRupiah(visit.total)}
          <br />
          <StatusChip status={visit.status} labels={statusLabelsOnScreen} />
        </>
      }
    >
      <ListItemText
        primary={withWholeQuantities(visit.services || visit.number)}
        secondary={<Parts text={visitDetails(visit, ownerName)} />}
      />
    </TextAndAmount>
  </ListItemButton>
);

const visitDetails = (visit: VehicleVisit, ownerName: string | undefined): string =>
  [
    formatDayMonthTime(visit.receivedAt),
    visit.number,
    visit.mechanics.length > 0 && `Mekanik: ${visit.mechanics.join(', ')}`,
    visit.isFreeWash && 'GRATIS (kartu cuci)',
    visit.customerName !== ownerName && visit.customerName,
  ]
    .filter(Boolean)
    .join(' · ');
