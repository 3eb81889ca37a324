import Return from '@mui/icons-material/AssignmentReturnOutlined';
import Voided from '@mui/icons-material/Block';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import {
  AmountRow,
  CenteredNotice,
  MinHeightScroll,
  Screen,
  TwoPaneLayout,
  useNavigator,
  useWideLayout,
} from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import type { PeriodPreset } from '../../core/periods.ts';
import { call } from '../../core/screens/call.ts';
import { ListRow } from '../../core/screens/list-row.tsx';
import { LongList } from '../../core/screens/long-list.tsx';
import { PeriodPresetChips } from '../../core/screens/period-picker.tsx';
import { SearchField } from '../../core/screens/search-field.tsx';
import { useRead } from '../../core/screens/use-read.ts';
import type { TransactionList, TransactionRow } from '../transaction-list.ts';
import { transactionDetails } from '../transaction-text.ts';
import { SaleDetailPanel } from './sale-detail-panel.tsx';

/** Where a sale is found again, to print its receipt once more or to put it right. */
export function TransactionsScreen() {
  const { push } = useNavigator();
  const isWide = useWideLayout();
  const [period, setPeriod] = useState<PeriodPreset>('today');
  const [search, setSearch] = useState('');
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const found = useRead(call.sales.loadTransactions, period, search);

  const open = ({ id, number }: TransactionRow) => {
    if (isWide) {
      setSelectedId(id);
    } else {
      void push(
        <Screen title={number} fixed>
          <SaleDetailPanel saleId={id} />
        </Screen>,
      );
    }
  };
  const list = (
    <MinHeightScroll minHeight={360}>
      <Stack sx={{ p: 2, pb: 1, gap: 1.5, flexShrink: 0 }}>
        <SearchField hint="Cari no. struk atau pelanggan" value={search} onChange={setSearch} />
        <PeriodPresetChips chosen={period} onChoose={setPeriod} />
        {found && <Totals found={found} />}
      </Stack>
      {found?.transactions.length === 0 && <CenteredNotice>Belum ada transaksi pada periode ini.</CenteredNotice>}
      {found && found.transactions.length > 0 && (
        <LongList key={`${period} ${search}`} rows={found.transactions} idOf={({ id }) => id}>
          {(sale) => <TransactionItem sale={sale} selected={isWide && sale.id === selectedId} onClick={open} />}
        </LongList>
      )}
    </MinHeightScroll>
  );

  return (
    <Screen title="Transaksi & retur" fixed>
      {isWide ? (
        <TwoPaneLayout
          list={list}
          listWidth={420}
          detail={selectedId && <SaleDetailPanel key={selectedId} saleId={selectedId} />}
          placeholder="Pilih transaksi untuk melihat struk"
        />
      ) : (
        list
      )}
    </Screen>
  );
}

const Totals = ({ found: { transactions, total, refundedTotal } }: { found: TransactionList }) => (
  <Box>
    <AmountRow label={`${transactions.length} transaksi`} value={formatRupiah(total)} strong />
    {refundedTotal > 0 && <AmountRow label="Diretur" value={formatRupiah(-refundedTotal)} color="error.main" />}
  </Box>
);

interface TransactionItemProps {
  sale: TransactionRow;
  selected: boolean;
  onClick: (sale: TransactionRow) => void;
}

function TransactionItem({ sale, selected, onClick }: TransactionItemProps) {
  const { number, isVoided, grandTotal, refundedTotal } = sale;
  return (
    <ListRow
      icon={isVoided ? <Voided color="error" /> : refundedTotal > 0 ? <Return /> : <Receipt />}
      title={number}
      details={transactionDetails(sale)}
      amount={isVoided ? <s>{formatRupiah(grandTotal)}</s> : formatRupiah(grandTotal)}
      selected={selected}
      onClick={() => onClick(sale)}
    />
  );
}
