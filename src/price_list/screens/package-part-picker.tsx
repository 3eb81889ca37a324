import Add from '@mui/icons-material/Add';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import { useClose } from 'kovani_mobile_ui';
import { type CatalogVariantRow, variantLabelOfRow } from '../../catalog/variant-rows.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';

/** Closes with goods for a package. */
export function PackagePartPicker() {
  const close = useClose<CatalogVariantRow>();
  const list = useLongSearch({ query: '' });
  const rows = useRead(call.catalog.searchCatalogVariants, list.wanted);
  const { query } = list.wanted;
  return (
    <ListScreen title="Pilih part">
      <ListSearch hint="Cari part" value={query} onChange={(text) => list.change({ query: text })} />
      <LongList
        rows={rows}
        idOf={({ variantId }) => variantId}
        search={list}
        empty="Belum ada part. Tambahkan di Sparepart & stok."
      >
        {(row) => (
          <ListItemButton divider data-testid={`pkg-pick-${variantLabelOfRow(row)}`} onClick={() => close(row)}>
            <ListItemText primary={variantLabelOfRow(row)} secondary={formatRupiah(row.sellPrice)} />
            <Add color="action" />
          </ListItemButton>
        )}
      </LongList>
    </ListScreen>
  );
}
