import Late from '@mui/icons-material/EventBusyOutlined';
import OnTime from '@mui/icons-material/EventNoteOutlined';
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { AmountRow, CenteredNotice } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { ChipRow, ChoiceChip } from '../../core/screens/filters.tsx';
import { ListRow } from '../../core/screens/list-row.tsx';
import { ListHead, ListScreen, ListSearch } from '../../core/screens/list-screen.tsx';
import { LongList } from '../../core/screens/long-list.tsx';
import { useDetail } from '../../core/screens/use-detail.tsx';
import { useLongSearch } from '../../core/screens/use-long-search.ts';
import { useReadOrRefusal } from '../../core/screens/use-read.ts';
import { agingBuckets, agingKeys } from '../payable-aging.ts';
import type { PayableList, PayableSearch, PayableTab } from '../payable-list.ts';
import type { PayableRow } from '../payable-rows.ts';
import { payableStatusLabel, payableStatusWord } from '../purchase-texts.ts';
import { PayablePanel } from './purchase-documents.tsx';
import { SupplierFilter } from './supplier-filter.tsx';

const tabs: Readonly<Record<PayableTab, string>> = {
  OPEN: 'Belum lunas',
  OVERDUE: 'Lewat jatuh tempo',
  PAID: 'Lunas',
  ALL: 'Semua',
};

/** What the store owes its suppliers, and by when. */
export function PayablesScreen() {
  const list = useLongSearch<Omit<PayableSearch, 'limit'>>({ tab: 'OPEN', search: '', supplierId: null });
  const { answer: found, refusal } = useReadOrRefusal(call.purchasing.listPayables, list.wanted);
  const detail = useDetail(PayablePanel, 'Pilih utang di kiri');
  const { tab, search } = list.wanted;
  if (refusal) {
    return (
      <ListScreen title="Utang supplier">
        <CenteredNotice>{refusal}</CenteredNotice>
      </ListScreen>
    );
  }
  return (
    <ListScreen title="Utang supplier" detail={detail} listWidth={440}>
      <ListSearch
        id="payables-search"
        hint="Cari nomor, supplier, atau no. nota"
        value={search}
        onChange={(text) => list.change({ search: text })}
      />
      <ListHead>
        {found && <Summary found={found} />}
        <ChipRow>
          {(Object.keys(tabs) as PayableTab[]).map((key) => (
            <ChoiceChip
              key={key}
              id={`payables-${key}`}
              label={tabs[key]}
              selected={key === tab}
              onClick={() => list.change({ tab: key })}
            />
          ))}
          <SupplierFilter
            id="payables-supplier"
            hintOf={({ payableBalance }) => (payableBalance > 0 ? formatRupiah(payableBalance) : null)}
            onChange={(supplierId) => list.change({ supplierId })}
          />
        </ChipRow>
      </ListHead>
      <LongList
        rows={found?.payables}
        idOf={({ id }) => id}
        search={list}
        empty={tab === 'OPEN' ? 'Tidak ada utang yang belum lunas.' : 'Tidak ada utang di daftar ini.'}
      >
        {(payable) => (
          <PayableItem
            payable={payable}
            selected={payable.id === detail.openId}
            onClick={() => detail.open(payable.id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

function Summary({ found }: { found: PayableList }) {
  const { openCount, totalOutstanding, overdueOutstanding, aging } = found;
  return (
    <Card variant="outlined" data-testid="payables-summary" sx={{ px: 2, py: 1 }}>
      <AmountRow label={`Belum lunas (${openCount})`} value={formatRupiah(totalOutstanding)} strong />
      <AmountRow
        label="Lewat jatuh tempo"
        value={formatRupiah(overdueOutstanding)}
        color={overdueOutstanding > 0 ? 'error.main' : undefined}
      />
      {agingKeys
        .filter((key) => aging[key].count > 0)
        .map((key) => (
          <AmountRow
            key={key}
            label={`${agingBuckets[key].label} (${aging[key].count})`}
            value={formatRupiah(aging[key].amount)}
          />
        ))}
    </Card>
  );
}

interface PayableItemProps {
  payable: PayableRow;
  selected: boolean;
  onClick: () => void;
}

function PayableItem({ payable, selected, onClick }: PayableItemProps) {
  const { number, supplierName, receiptNumber, supplierInvoiceNo, status, amount, paidAmount, daysOverdue } = payable;
  const details = [
    number,
    receiptNumber,
    supplierInvoiceNo && `nota ${supplierInvoiceNo}`,
    payableStatusLabel(payable),
  ];
  return (
    <ListRow
      icon={daysOverdue > 0 ? <Late color="error" /> : <OnTime />}
      alert={daysOverdue > 0}
      title={supplierName}
      details={details.filter(Boolean).join(' · ')}
      amount={
        <>
          {formatRupiah(status === 'OPEN' ? amount - paidAmount : amount)}
          <Typography variant="body2" color="textSecondary">
            {payableStatusWord(status)}
          </Typography>
        </>
      }
      selected={selected}
      data-testid={`payable-${number}`}
      onClick={onClick}
    />
  );
}
