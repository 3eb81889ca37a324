import PaidGoods from '@mui/icons-material/PaymentsOutlined';
import GoodsOnCredit from '@mui/icons-material/ScheduleOutlined';
import Typography from '@mui/material/Typography';
import { useNavigator, useWideLayout } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatLongDate } from '../../core/due-dates.ts';
import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { selectPeriodPreset } from '../../core/periods.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChipRow } from '../../screen_pieces/filters.tsx';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { GoodsReceiptRow, GoodsReceiptSearch } from '../goods-receipt-list.ts';
import { paymentTypeLabel } from '../purchase-texts.ts';
import { GoodsReceiptFormScreen } from './goods-receipt-form-screen.tsx';
import { GoodsReceiptPanel } from './purchase-documents.tsx';
import { SupplierFilter } from './supplier-filter.tsx';

/** Everything that suppliers have brought. */
export function GoodsReceiptsScreen() {
  const { push } = useNavigator();
  const isWide = useWideLayout();
  const list = useLongSearch<Omit<GoodsReceiptSearch, 'limit'>>({
    period: selectPeriodPreset('month'),
    search: '',
    supplierId: null,
  });
  const found = useRead(call.purchasing.listGoodsReceipts, list.wanted);
  const detail = useDetail(GoodsReceiptPanel, 'Pilih barang masuk di kiri');
  const { search, period } = list.wanted;

  const add = async () => {
    const receiptId = await push<string>(<GoodsReceiptFormScreen />);
    if (receiptId !== undefined && isWide) detail.open(receiptId);
  };
  return (
    <ListScreen
      title="Terima barang"
      add={found?.mayAdd && { label: 'Terima barang', id: 'receipt-add', onClick: add }}
      detail={detail}
      listWidth={440}
    >
      <ListSearch
        id="receipts-search"
        hint="Cari nomor, no. nota, atau supplier"
        value={search}
        onChange={(text) => list.change({ search: text })}
      />
      <ListHead>
        <PeriodPicker period={period} onChanged={(chosen) => list.change({ period: chosen })} />
        <ChipRow>
          <SupplierFilter
            id="receipts-supplier"
            hintOf={({ isActive }) => (isActive ? null : 'nonaktif')}
            onChange={(supplierId) => list.change({ supplierId })}
          />
          {found && (
            <Typography sx={{ alignSelf: 'center' }}>
              {groupThousands(found.count)} barang masuk · {formatRupiah(found.total)}
            </Typography>
          )}
        </ChipRow>
      </ListHead>
      <LongList
        rows={found?.receipts}
        idOf={({ id }) => id}
        search={list}
        empty="Tidak ada barang masuk pada periode ini."
      >
        {(receipt) => (
          <ListRow
            icon={receipt.paymentType === 'CASH' ? <PaidGoods /> : <GoodsOnCredit />}
            title={receipt.supplierName}
            details={receiptDetails(receipt)}
            amount={formatRupiah(receipt.total)}
            selected={receipt.id === detail.openId}
            data-testid={`receipt-${receipt.number}`}
            onClick={() => detail.open(receipt.id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

const receiptDetails = ({ number, at, paymentType, dueDate, supplierInvoiceNo }: GoodsReceiptRow): string =>
  [
    number,
    formatDayMonthTime(at),
    paymentTypeLabel(paymentType),
    dueDate && paymentType === 'CREDIT' && `jatuh tempo ${formatLongDate(dueDate)}`,
    supplierInvoiceNo && `nota ${supplierInvoiceNo}`,
  ]
    .filter(Boolean)
    .join(' · ');
