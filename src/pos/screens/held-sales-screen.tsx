/*
 * Tapping a row and removing it are separate paths. A tap hands back an id and leaves the cart
 * alone, so loading the held sale is up to the opener. Removal asks first, deletes through
 * call.pos, and then cuts the tie between the open cart and the deleted sale. The search text is
 * the only state declared here, and it steers both the read and the notice for an empty list.
 */
import Delete from '@mui/icons-material/DeleteOutlined';
import Pause from '@mui/icons-material/PauseCircleOutlined';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { withTyped } from '../../core/texts.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { HeldSaleSummary } from '../held-sales.ts';
import { changeCart } from './open-cart.ts';

/** Lists the carts that were put aside; closes with the id of the one that was tapped. */
export function HeldSalesScreen() {
  const close = useClose<string>();
  const { showDialog } = useNavigator();
  const [search, setSearch] = useState('');
  // The text goes along as an argument, so listHeldSales decides what matches; the rows are not
  // filtered again here.
  const heldSales = useRead(call.pos.listHeldSales, search);
  const remove = useAction(async (id: string) => {
    // Deleting comes first: if it is rejected, the cart below is not touched and keeps its link to
    // a sale that still exists.
    await call.pos.deleteHeldSale(id);
    // The cart at the counter may have come from there; it must not look for it when it is sold.
    changeCart((cart) => (cart.heldSale?.id === id ? { ...cart, heldSale: null } : cart));
  }, 'Dihapus');
  // Without a clear yes nothing is deleted. The deletion runs through the action, which also
  // carries the text "Dihapus".
  const askToRemove = async (id: string) => {
    if (await showDialog<boolean>(removeQuestion)) await remove.run(id);
  };
  return (
    <ListScreen title="Transaksi ditahan">
      <ListSearch hint="Cari label / pelanggan" value={search} onChange={setSearch} />
      <LongList rows={heldSales} idOf={({ id }) => id} empty={withTyped('Tidak ada transaksi yang ditahan', search)}>
        {(row) => <HeldSaleRow row={row} onTake={() => close(row.id)} onRemove={() => askToRemove(row.id)} />}
      </LongList>
    </ListScreen>
  );
}

const removeQuestion = <ConfirmDialog title="Hapus transaksi ditahan?" confirmLabel="Hapus" />;

interface HeldSaleRowProps {
  row: HeldSaleSummary;
  onTake: () => void;
  onRemove: () => void;
}

/**
 * The delete button stands beside the ListRow and not inside it, so a tap on it does not also take
 * the sale up.
 */
function HeldSaleRow({ row, onTake, onRemove }: HeldSaleRowProps) {
  const { id, label, customer_name, lineCount, itemNames, user_name, created_at, estimated_total } = row;
  // A missing user becomes a dash and keeps its place, while an empty list of names gives an empty
  // text that the filter below removes, so no two separators meet. Two goods and no user read "2
  // barang · Oli, Busi · - ·" and then the time.
  const details = [`${lineCount} barang`, itemNames.join(', '), user_name ?? '-', formatDayMonthTime(created_at)];
  return (
    <Stack direction="row" sx={{ alignItems: 'center', pr: 1, borderBottom: 1, borderColor: 'divider' }}>
      <ListRow
        data-testid={`hold-${id}`}
        icon={<Pause />}
        title={label ?? customer_name ?? 'Tanpa label'}
        details={details.filter(Boolean).join(' · ')}
        amount={formatRupiah(estimated_total)}
        divider={false}
        onClick={onTake}
      />
      <IconButton aria-label="Hapus" onClick={onRemove}>
        <Delete />
      </IconButton>
    </Stack>
  );
}
