import Typography from '@mui/material/Typography';
import { CenteredNotice } from 'kovani_mobile_ui';
import type { DebtTab } from '../../core/debts.ts';
import { formatRupiah } from '../../core/formats.ts';
import { withTyped } from '../../core/texts.ts';
import { call } from '../../screen_pieces/call.ts';
import { DebtItem, DebtSummary, DebtTabRow } from '../../screen_pieces/debt-pieces.tsx';
import { ListHead, ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { BranchFilter } from '../../store/screens/branch-filter.tsx';
import type { ReceivableSearch } from '../receivable-list.ts';
import { DebtLinkInboxCard } from './debt-link-inbox.tsx';
import { ReceivablePanel } from './receivable-panel.tsx';

interface ReceivablesScreenProps {
  /** The outlets to begin with, as `BranchFilter` gives them. */
  branch: string | null;
  /** Whose debts alone are shown. */
  customer?: { id: string; name: string };
}

/** What customers owe the store, and by when. */
export function ReceivablesScreen({ branch: firstBranch, customer }: ReceivablesScreenProps) {
  const list = useLongSearch<Omit<ReceivableSearch, 'limit'>>({
    tab: 'OPEN',
    search: '',
    customerId: customer?.id,
    branch: firstBranch,
  });
  const { answer: found, refusal } = useReadOrRefusal(call.receivables.listReceivables, list.wanted);
  const detail = useDetail(ReceivablePanel, 'Pilih piutang di kiri');
  const { tab, search, branch } = list.wanted;
  const showsOutlets =
    found?.seesSeveralOutlets && (branch === 'ALL' || search.trim() !== '' || customer !== undefined);
  const frame = {
    title: customer ? `Piutang ${customer.name}` : 'Piutang',
    actions: <BranchFilter value={branch} onChange={(chosen) => list.change({ branch: chosen })} />,
  };
  if (refusal) {
    return (
      <ListScreen {...frame}>
        <CenteredNotice>{refusal}</CenteredNotice>
      </ListScreen>
    );
  }
  return (
    <ListScreen {...frame} detail={detail} listWidth={440}>
      {!customer && (
        <ListSearch
          id="receivables-search"
          hint="Cari nama, no. HP, atau nomor piutang"
          value={search}
          onChange={(text) => list.change({ search: text })}
        />
      )}
      <ListHead>
        {found && !customer && <DebtLinkInboxCard count={found.linkRequestCount} />}
        {found && (
          <DebtSummary id="receivables-summary" totals={found}>
            {found.openCount > 0 && (
              <Typography variant="body2" color="textSecondary">
                Piutang penjualan tanpa jatuh tempo.
              </Typography>
            )}
          </DebtSummary>
        )}
        <DebtTabRow id="receivables" value={tab} onChange={(chosen) => list.change({ tab: chosen })} />
      </ListHead>
      <LongList
        rows={found?.receivables}
        idOf={({ id }) => id}
        search={list}
        empty={withTyped(emptyText(tab, found?.owedElsewhere ?? 0), search)}
      >
        {(receivable) => (
          <DebtItem
            debt={receivable}
            name={receivable.customerName}
            references={[receivable.plate, receivable.saleNumber, showsOutlets ? receivable.branchName : null]}
            selected={receivable.id === detail.openId}
            id={`receivable-${receivable.number}`}
            onClick={() => detail.open(receivable.id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

function emptyText(tab: DebtTab, owedElsewhere: number): string {
  // Whoever comes from the customer has just read of that debt.
  if (owedElsewhere > 0 && (tab === 'OPEN' || tab === 'ALL')) return `${formatRupiah(owedElsewhere)} di cabang lain`;
  return tab === 'OPEN' ? 'Tidak ada piutang yang belum lunas.' : 'Tidak ada piutang di daftar ini.';
}
