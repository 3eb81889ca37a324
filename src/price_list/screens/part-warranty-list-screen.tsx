import Edit from '@mui/icons-material/EditOutlined';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import { call } from '../../screen_pieces/call.ts';
import { ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { warrantyTermText } from '../warranty-term.ts';
import { useWarrantyDialog } from './item-warranty-dialog.tsx';

/** How long each part is good for. */
export function PartWarrantyListScreen() {
  const list = useLongSearch({ search: '' });
  const parts = useRead(call.priceList.loadPartWarranties, list.wanted);
  const openWarranty = useWarrantyDialog();
  const { search } = list.wanted;
  return (
    <ListScreen title="Garansi part">
      <ListSearch hint="Cari part" value={search} onChange={(text) => list.change({ search: text })} />
      <LongList rows={parts} idOf={({ id }) => id} search={list} empty="Belum ada part.">
        {({ id, name, ...term }) => (
          <ListItemButton divider data-testid={`part-warranty-${name}`} onClick={() => openWarranty(id)}>
            <ListItemText primary={name} secondary={warrantyTermText(term)} />
            <Edit color="action" />
          </ListItemButton>
        )}
      </LongList>
    </ListScreen>
  );
}
