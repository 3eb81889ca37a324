import Return from '@mui/icons-material/AssignmentReturnOutlined';
import Voided from '@mui/icons-material/Block';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Button from '@mui/material/Button';
import { AmountRow } from 'kovani_mobile_ui';
import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { customPeriod, type PeriodSelection, selectPeriodPreset } from '../../core/periods.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { BranchFilter } from '../../store/screens/branch-filter.tsx';
import type { TransactionList, TransactionRow, TransactionSearch, WaitingFor } from '../transaction-list.ts';
import { transactionDetails, voidAsked } from '../transaction-text.ts';
import { SaleDetailPanel } from './sale-detail-panel.tsx';

/** Where a sale is found again, to print its receipt once more or to put it right. */
export function TransactionsScreen({ opened }: { opened?: WaitingFor }) {
  const list = useLongSearch<Omit<TransactionSearch, 'limit'>>({
    search: '',
    period: opened ?? selectPeriodPreset('today'),
    branch: 'ALL',
  });
  const found = useRead(call.sales.loadTransactions, list.wanted);
  const detail = useDetail(SaleDetailPanel, 'Pilih transaksi untuk melihat struk');
  const { search, period, branch } = list.wanted;
  return (
    <ListScreen
      title="Transaksi"
      actions={<BranchFilter value={branch} onChange={(chosen) => list.change({ branch: chosen })} />}
      detail={detail}
    >
      <ListSearch
        hint="Cari no. struk atau pelanggan"
        value={search}
        onChange={(text) => list.change({ search: text })}
      />
      <ListHead>
        <ChipRow>
          {(Object.keys(waitingLabels) as WaitingFor[]).map((waitingFor) => {
            const isChosen = waitingFor === period;
            return (
              <ChoiceChip
                key={waitingFor}
                id={`sales-waiting-${waitingFor}`}
                label={waitingLabels[waitingFor]}
                selected={isChosen}
                onClick={() => list.change({ period: isChosen ? selectPeriodPreset('today') : waitingFor })}
              />
            );
          })}
        </ChipRow>
        {typeof period !== 'string' && (
          <PeriodPicker period={period} onChanged={(chosen) => list.change({ period: chosen })} />
        )}
        {found && <Totals found={found} />}
      </ListHead>
      <LongList
        rows={found?.transactions}
        idOf={({ id }) => id}
        search={list}
        empty={
          typeof period === 'string' ? (
            'Tidak ada yang menunggu.'
          ) : (
            <>
              Belum ada transaksi pada periode ini.
              <br />
              {search.trim() !== '' && period.preset && (
                <Button onClick={() => list.change({ period: lastYears() })}>Cari di semua tanggal</Button>
              )}
            </>
          )
        }
      >
        {(sale) => (
          <TransactionItem sale={sale} selected={sale.id === detail.openId} onClick={() => detail.open(sale.id)} />
        )}
      </LongList>
    </ListScreen>
  );
}

/** Long enough for any receipt that somebody still has. */
function lastYears(): PeriodSelection {
  const today = new Date();
  return customPeriod(new Date(today.getFullYear() - 5, today.getMonth(), today.getDate()), today);
}

/** Of all days: nobody knows any more when it was. */
const waitingLabels: Record<WaitingFor, string> = { MONEY: 'Perlu dicek', ANSWER: 'Minta dibatalkan' };

const Totals = ({ found: { count, total, refundedTotal } }: { found: TransactionList }) => (
  <div>
    <AmountRow label={`${groupThousands(count)} transaksi`} value={formatRupiah(total)} strong />
    {refundedTotal > 0 && <AmountRow label="Diretur" value={formatRupiah(-refundedTotal)} color="error.main" />}
  </div>
);

interface TransactionItemProps {
  sale: TransactionRow;
  selected: boolean;
  onClick: () => void;
}

function TransactionItem({ sale, selected, onClick }: TransactionItemProps) {
  const { number, isVoided, grandTotal, refundedTotal } = sale;
  return (
    <ListRow
      icon={isVoided ? <Voided color="error" /> : refundedTotal > 0 ? <Return /> : <Receipt />}
      title={number}
      details={transactionDetails(sale)}
      alert={sale.isVoidRequested && voidAsked}
      amount={isVoided ? <s>{formatRupiah(grandTotal)}</s> : formatRupiah(grandTotal)}
      selected={selected}
      onClick={onClick}
    />
  );
}
