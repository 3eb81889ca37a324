import Chat from '@mui/icons-material/ChatOutlined';
import Parcel from '@mui/icons-material/Inventory2Outlined';
import Button from '@mui/material/Button';
import { CenteredNotice, MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatQtyMilliText } from '../../core/formats.ts';
import { formatNumericDate } from '../../printing/receipt-lines.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { WaitingPartLine } from '../parts/supplier-orders.ts';
import { ServiceOrderDetailScreen } from './service-order-detail-screen.tsx';
import { useSupplierMessage } from './use-supplier-message.tsx';

/** Every part that a customer waits for, and the suppliers who should send them. */
export function SpecialOrderListScreen() {
  const { push } = useNavigator();
  const lines = useRead(call.workshop.waitingSpecialOrderLines);
  if (!lines) return <Screen title={title} />;
  if (lines.length === 0) {
    return (
      <Screen title={title}>
        <CenteredNotice>Tidak ada part yang sedang ditunggu.</CenteredNotice>
      </Screen>
    );
  }
  return (
    <Screen title={title}>
      <MaxWidthContainer>
        <RowList>
          {lines.map((line) => (
            <ListRow
              key={line.id}
              data-testid={`ordered-${line.orderNumber}-${line.description}`}
              icon={<Parcel />}
              title={
                line.qtyMilli === null
                  ? line.description
                  : `${line.description} ×\u00a0${formatQtyMilliText(line.qtyMilli)}`
              }
              details={factsOf(line)}
              onClick={() => push(<ServiceOrderDetailScreen id={line.orderId} />)}
            />
          ))}
        </RowList>
        <SupplierButtons lines={lines} />
      </MaxWidthContainer>
    </Screen>
  );
}

const title = 'Part dipesan';

const factsOf = ({ orderNumber, plate, supplierName, eta, qtyMilli, isFetched }: WaitingPartLine): string =>
  [
    orderNumber,
    plate,
    supplierName,
    eta && `Perkiraan datang ${formatNumericDate(eta)}`,
    qtyMilli === null && 'Diminta mekanik',
    isFetched && 'Sudah dibayar, kendaraan sudah diambil',
  ]
    .filter(Boolean)
    .join(' · ');

function SupplierButtons({ lines }: { lines: readonly WaitingPartLine[] }) {
  const write = useSupplierMessage();
  const suppliers = new Map(lines.map(({ supplierId, supplierName }) => [supplierId, supplierName ?? '-']));
  const chosen = [...suppliers].flatMap(([id, name]) => (id === null ? [] : [{ id, name }]));
  if (chosen.length === 0) return null;
  return (
    <>
      <SectionHeader title="Pesan ke supplier" />
      {chosen.map(({ id, name }) => (
        <Button
          key={id}
          fullWidth
          variant="outlined"
          startIcon={<Chat />}
          disabled={write.busy}
          data-testid={`ordered-wa-${name}`}
          onClick={() => write.run(id)}
          sx={{ mb: 1 }}
        >
          Pesan ke {name} (WA)
        </Button>
      ))}
    </>
  );
}
