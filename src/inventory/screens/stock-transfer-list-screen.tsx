import ChevronRight from '@mui/icons-material/ChevronRight';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useMayCall } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { transferStatusLabel } from '../transfer-records.ts';
import { StockTransferDetailScreen } from './stock-transfer-detail-screen.tsx';
import { StockTransferFormScreen } from './stock-transfer-form-screen.tsx';

/** What went from this outlet to others, and what comes here. */
export function StockTransferListScreen() {
  const { push } = useNavigator();
  const mayCall = useMayCall();
  const transfers = useRead(call.inventory.listStockTransfers);
  const open = (id: string) => push(<StockTransferDetailScreen id={id} />);
  const add = async () => {
    const id = await push<string>(<StockTransferFormScreen />);
    if (id !== undefined) await open(id);
  };
  return (
    <ListScreen
      title="Transfer stok"
      add={mayCall(call.inventory.createStockTransfer) && { label: 'Transfer baru', id: 'transfer-new', onClick: add }}
    >
      <ListHead>
        <Typography variant="body2" color="textSecondary">
          Barang ber-lot / nomor seri dipindah dari desktop.
        </Typography>
      </ListHead>
      <LongList rows={transfers} idOf={({ id }) => id} empty="Belum ada transfer stok.">
        {({ id, number, fromName, toName, status, isShort, itemCount, createdAt }) => (
          <ListRow
            icon={<Truck />}
            title={`${number} · ${fromName} → ${toName}`}
            details={`${transferStatusLabel(status)}${isShort ? ', ada yang kurang' : ''} · ${itemCount} barang · ${formatDayMonthTime(createdAt)}`}
            trailing={<ChevronRight />}
            data-testid={`stock-transfer-${number}`}
            onClick={() => open(id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}
