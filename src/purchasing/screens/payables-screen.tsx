import { AmountRow, CenteredNotice } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { withTyped } from '../../core/texts.ts';
import { call } from '../../screen_pieces/call.ts';
import { DebtItem, DebtSummary, DebtTabRow } from '../../screen_pieces/debt-pieces.tsx';
import { ListHead, ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { agingBuckets, agingKeys } from '../payable-aging.ts';
import type { PayableList, PayableSearch } from '../payable-list.ts';
import { PayablePanel } from './purchase-documents.tsx';
import { SupplierFilter } from './supplier-filter.tsx';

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
        {found && (
          <DebtSummary id="payables-summary" totals={found}>
            <Aging aging={found.aging} />
          </DebtSummary>
        )}
        <DebtTabRow id="payables" value={tab} onChange={(chosen) => list.change({ tab: chosen })}>
          <SupplierFilter
            id="payables-supplier"
            hintOf={({ payableBalance }) => (payableBalance > 0 ? formatRupiah(payableBalance) : null)}
            onChange={(supplierId) => list.change({ supplierId })}
          />
        </DebtTabRow>
      </ListHead>
      <LongList
        rows={found?.payables}
        idOf={({ id }) => id}
        search={list}
        empty={withTyped(
          tab === 'OPEN' ? 'Tidak ada utang yang belum lunas.' : 'Tidak ada utang di daftar ini.',
          search,
        )}
      >
        {(payable) => (
          <DebtItem
            debt={payable}
            name={payable.supplierName}
            references={[payable.receiptNumber, payable.supplierInvoiceNo && `nota ${payable.supplierInvoiceNo}`]}
            selected={payable.id === detail.openId}
            id={`payable-${payable.number}`}
            onClick={() => detail.open(payable.id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

const Aging = ({ aging }: Pick<PayableList, 'aging'>) =>
  agingKeys
    .filter((key) => aging[key].count > 0)
    .map((key) => (
      <AmountRow
        key={key}
        label={`${agingBuckets[key].label} (${aging[key].count})`}
        value={formatRupiah(aging[key].amount)}
      />
    ));
