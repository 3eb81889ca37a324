import Checklist from '@mui/icons-material/ChecklistRtl';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { DocumentStatusChip } from '../../screen_pieces/status-labels.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { StockOpnameRow } from '../opname-records.ts';
import { StartStockOpnameDialog } from './start-stock-opname-dialog.tsx';
import { StockOpnameDetailScreen } from './stock-opname-detail-screen.tsx';

/** The stock counts of the user's outlets. */
export function StockOpnameScreen() {
  const { showDialog } = useNavigator();
  const opnames = useRead(call.inventory.listStockOpnames);
  const detail = useDetail(StockOpnameDetailScreen, 'Pilih stok opname di kiri');
  const start = async () => {
    const id = await showDialog<string>(<StartStockOpnameDialog />);
    if (id !== undefined) detail.open(id);
  };
  return (
    <ListScreen
      title="Stok opname"
      add={useMay('inventory.adjust') && { label: 'Mulai stok opname', onClick: start }}
      detail={detail}
      listWidth={400}
    >
      <ListHead>
        <Typography variant="body2" color="textSecondary">
          Hitung stok fisik lalu samakan dengan stok di aplikasi. Selisihnya tercatat di kartu stok.
        </Typography>
      </ListHead>
      <LongList
        rows={opnames}
        idOf={({ id }) => id}
        empty={'Belum ada stok opname. Mulai dengan "Mulai stok opname", mis. setiap akhir bulan.'}
      >
        {(opname) => (
          <OpnameItem opname={opname} selected={opname.id === detail.openId} onClick={() => detail.open(opname.id)} />
        )}
      </LongList>
    </ListScreen>
  );
}

interface OpnameItemProps {
  opname: StockOpnameRow;
  selected: boolean;
  onClick: () => void;
}

function OpnameItem({ opname, selected, onClick }: OpnameItemProps) {
  const { number, outletName, status, createdAt, itemCount, countedCount, diffCount, note } = opname;
  const details = [
    outletName,
    formatDayMonthTime(createdAt),
    `${itemCount} barang`,
    `${countedCount} dihitung`,
    diffCount > 0 && `${diffCount} selisih`,
    note,
  ];
  return (
    <ListRow
      icon={<Checklist />}
      title={number}
      details={details.filter(Boolean).join(' · ')}
      state={<DocumentStatusChip status={status} />}
      selected={selected}
      onClick={onClick}
    />
  );
}
