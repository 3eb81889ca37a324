import Typography from '@mui/material/Typography';
import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { statusLabelsOnScreen } from '../../core/order-statuses.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { StatusChip } from '../../screen_pieces/status-labels.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useReadByTheClock } from '../../screen_pieces/use-read.ts';
import { VehicleIcon } from '../../screen_pieces/vehicle-type-picker.tsx';
import type { PricedOrder } from '../../service_orders/order-list.ts';
import { type OrderListFilter, orderListFilters } from '../../service_orders/order-list-filters.ts';
import { ServiceOrderDetailScreen } from './service-order-detail-screen.tsx';

/** Every vehicle that is here, or was. */
export function WorkshopOrderListScreen() {
  const list = useLongSearch<{ filter: OrderListFilter; search: string }>({ filter: 'open', search: '' }, 30);
  const { filter, search } = list.wanted;
  const found = useReadByTheClock(call.serviceOrders.loadOrderList, list.wanted);
  const detail = useDetail(ServiceOrderDetailScreen, 'Pilih order di kiri');
  return (
    <ListScreen title="Order servis" detail={detail} listWidth={400}>
      <ListSearch
        id="orders-search"
        hint="Cari plat, nomor WO, atau nama"
        value={search}
        onChange={(text) => list.change({ search: text })}
      />
      <ListHead>
        <ChipRow>
          {(Object.keys(orderListFilters) as OrderListFilter[]).map((choice) => (
            <ChoiceChip
              key={choice}
              label={chipText(choice, found?.counts[choice])}
              selected={choice === filter}
              onClick={() => list.change({ filter: choice })}
            />
          ))}
        </ChipRow>
      </ListHead>
      <LongList
        rows={found?.orders}
        idOf={({ id }) => id}
        search={list}
        rowHeight={88}
        empty={
          search.trim() === '' || filter === 'all'
            ? 'Tidak ada order'
            : `Tidak ada di "${orderListFilters[filter]}". Coba "${orderListFilters.all}".`
        }
      >
        {(order) => (
          <WorkshopOrderRow order={order} selected={order.id === detail.openId} onClick={() => detail.open(order.id)} />
        )}
      </LongList>
    </ListScreen>
  );
}

const chipText = (filter: OrderListFilter, count: number | undefined): string =>
  count === undefined ? orderListFilters[filter] : `${orderListFilters[filter]} (${count})`;

interface WorkshopOrderRowProps {
  order: PricedOrder;
  selected: boolean;
  onClick: () => void;
}

function WorkshopOrderRow({ order, selected, onClick }: WorkshopOrderRowProps) {
  const { number, status, receivedAt, promisedAt, customerId, customerName, movingTo, total, details } = order;
  const late = order.isOverdue && promisedAt && `janji ${formatDayMonthTime(promisedAt)}`;
  const facts = [
    movingTo && `Sedang dipindah ke ${movingTo}`,
    number,
    late || formatDayMonthTime(receivedAt),
    !isWalkInCustomer(customerId) && customerName,
  ];
  return (
    <ListRow
      data-testid={`order-${number}`}
      icon={
        details.queueNo ? (
          <Typography sx={{ fontWeight: 700 }}>{details.queueNo}</Typography>
        ) : (
          <VehicleIcon type={details.vehicleType ?? 'OTHER'} />
        )
      }
      title={details.plate}
      details={facts.filter(Boolean).join(' · ')}
      alert={late}
      amount={total !== null && formatRupiah(total)}
      state={<StatusChip status={status} labels={statusLabelsOnScreen} />}
      selected={selected}
      onClick={onClick}
    />
  );
}
